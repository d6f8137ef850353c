import type { Component } from 'vue'
import Document from './document/document.vue'
import Help from './help.vue'
import Webview from './webview/webview.vue'

export default {
  'subpages/common/document/document': Document,
  'subpages/common/webview/webview': Webview,
  'subpages/help/help': Help,
} satisfies Record<string, Component>
