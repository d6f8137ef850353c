import type { Component } from 'vue'
import About from './about/about.vue'
import AccountSettings from './account-settings.vue'
import AutoUpdateSetting from './auto-update-setting/auto-update-setting.vue'
import BindIdentity from './bind-identity.vue'
import CommonSettings from './common-settings/common-settings.vue'
import DeleteAccount from './delete-account.vue'
import EditProfile from './edit-profile.vue'
import Password from './password.vue'
import ScanLoginConfirm from './scan-login-confirm.vue'
import WebVersion from './web-version.vue'

export default {
  'subpages/my/account-settings/account-settings': AccountSettings,
  'subpages/my/edit-profile/edit-profile': EditProfile,
  'subpages/my/bind-phone/bind-phone': BindIdentity,
  'subpages/my/bind-email/bind-email': BindIdentity,
  'subpages/my/password/password': Password,
  'subpages/my/delete-account/delete-account': DeleteAccount,
  'subpages/my/web-version/web-version': WebVersion,
  'subpages/my/scan-login-confirm/scan-login-confirm': ScanLoginConfirm,
  'subpages/my/auto-update-setting/auto-update-setting': AutoUpdateSetting,
  'subpages/my/about/about': About,
  'subpages/my/common-settings/common-settings': CommonSettings,
} satisfies Record<string, Component>
