import type { Component } from 'vue'
import FeatureCenter from './feature-center/feature-center.vue'
import Document from './document/document.vue'
import Webview from './webview/webview.vue'

export default {
  'feature-center/feature-center': FeatureCenter,
  'document/document': Document,
  'webview/webview': Webview,
} satisfies Record<string, Component>
