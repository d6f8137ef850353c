import type { SettingSwitch } from '@/components/controls/setting-switch-list/settingSwitch'
import { useUserStore } from '@/stores/user'

export const fxProfitSwitches: SettingSwitch[] = [
  {
    key: 'displayFxPnl',
    settingKey: 'display_fx_pnl',
    icon: 'exchange',
    title: '汇率损益',
    detail: [
      '外币资产的收益会拆解为两部分：资产表现（资产本身涨跌）和汇率损益（汇率变动），两者相加即总收益。',
      '资产币种与汇总币种一致时不产生汇率损益，也不会展示拆解。',
      '当前适用范围：汇总币种为人民币时，任意外币资产（美元 / 港币 / 欧元等）都会展示拆解；汇总币种设为其他币种时，因暂未支持逐笔历史汇率，拆解暂不展示（不是算错，是不显示）。',
      '关闭后不再展示收益的汇率拆解；收益数字本身不受影响。',
    ],
    helpArticleKey: 'PROFIT_FX_PNL',
    helpText: '查看汇率损益完整说明',
    defaultValue: true,
    storeSetter: 'setDisplayFxPnl',
    trackEvent: 'setting_display_fx_pnl',
  },
]

export const privacySwitches: SettingSwitch[] = [
  {
    key: 'hideAmountByDefault',
    settingKey: 'hide_amount_by_default',
    icon: 'eye-off',
    title: '全局默认隐藏金额',
    desc: '全局金额隐私开关，开启后所有地方金额显示为 ****',
    defaultValue: false,
    fallbackKey: 'userHideAssets',
    // Only apply a change by the user here. Applying the loaded setting would show amounts that the user has just
    // hidden with the eye icon.
    onChanged(on) {
      const user = useUserStore()
      user.setHideByDefault(on)
      user.setHideAssets(on)
    },
    silentToast: true,
  },
  {
    key: 'hideAssetName',
    settingKey: 'user_hide_name',
    icon: 'user',
    title: '同时隐藏资产名称',
    desc: '开启后隐藏金额时同时隐藏资产名称和代码',
    detail: ['开启后，当金额隐藏开关打开时，资产名称和代码也会进行脱敏处理', '适用于公共场合使用 App 的场景'],
    defaultValue: false,
    fallbackKey: 'userHideName',
    storeSetter: 'setUserHideName',
  },
]

export const quickRecordSwitches: SettingSwitch[] = [
  {
    key: 'quickRecordHome',
    settingKey: 'quick_record_home',
    icon: 'plus',
    title: '首页悬浮记一笔',
    desc: '首页右下角的悬浮「+」按钮（默认关闭）',
    detail: [
      '打开后，首页右下角会出现一个悬浮「+」按钮，点它可以快速选择资产并直接进入记一笔。',
      '关闭后只影响这个悬浮按钮，其它记一笔入口（组合详情、资产详情等）照常可用。',
      '默认关闭：首页主要用于看数据，悬浮按钮会压住底部内容，需要时再打开即可。',
    ],
    defaultValue: false,
    trackEvent: 'setting_quick_record_home_toggle',
  },
  {
    key: 'quickRecordPortfolio',
    settingKey: 'quick_record_portfolio',
    icon: 'plus',
    title: '组合页悬浮记一笔',
    desc: '组合列表页右下角的悬浮「+」按钮',
    detail: [
      '打开后，组合列表页右下角会出现一个悬浮「+」按钮，点它可以快速选择资产并直接进入记一笔。',
      '关闭后只影响这个悬浮按钮，其它记一笔入口照常可用。',
    ],
    defaultValue: true,
    trackEvent: 'setting_quick_record_portfolio_toggle',
  },
]
