import type { Component } from 'vue'
import Document from './document/document.vue'
import Webview from './webview/webview.vue'

export default {
  'document/document': Document,
  'webview/webview': Webview,
} satisfies Record<string, Component>
