import type { Component } from 'vue'
import About from './about/about.vue'
import AccountSettings from './account/account-settings.vue'
import BindIdentity from './account/bind-identity.vue'
import DeleteAccount from './account/delete-account.vue'
import EditProfile from './account/edit-profile.vue'
import Password from './account/password.vue'
import ScanLoginConfirm from './account/scan-login-confirm.vue'
import WebVersion from './account/web-version.vue'
import AutoUpdateSetting from './auto-update-setting/auto-update-setting.vue'
import CommonSettings from './common-settings/common-settings.vue'
import DataExport from './data-export/data-export.vue'
import AssetPicker from './data-import/asset-picker.vue'
import DataImport from './data-import/data-import.vue'
import EAccountImport from './data-import/e-account-import.vue'
import HelpFeedback from './help-feedback/help-feedback.vue'
import ImportDetail from './data-import/import-detail.vue'
import ImportHistory from './data-import/import-history.vue'
import VisionImport from './data-import/vision-import.vue'
import Feedback from './feedback/feedback.vue'
import FeedbackDetail from './feedback-detail/feedback-detail.vue'
import FeedbackList from './feedback-list/feedback-list.vue'

export default {
  'account-settings/account-settings': AccountSettings,
  'edit-profile/edit-profile': EditProfile,
  'bind-phone/bind-phone': BindIdentity,
  'bind-email/bind-email': BindIdentity,
  'password/password': Password,
  'delete-account/delete-account': DeleteAccount,
  'web-version/web-version': WebVersion,
  'scan-login-confirm/scan-login-confirm': ScanLoginConfirm,
  'auto-update-setting/auto-update-setting': AutoUpdateSetting,
  'about/about': About,
  feedback: Feedback,
  'help-feedback/help-feedback': HelpFeedback,
  'feedback-list/feedback-list': FeedbackList,
  'feedback-detail/feedback-detail': FeedbackDetail,
  'common-settings/common-settings': CommonSettings,
  'data-export/data-export': DataExport,
  'data-import/data-import': DataImport,
  'data-import/asset-picker': AssetPicker,
  'data-import/e-account-import': EAccountImport,
  'data-import/vision-import': VisionImport,
  'data-import/import-history': ImportHistory,
  'data-import/import-detail': ImportDetail,
} satisfies Record<string, Component>
