import type { SettingSwitch } from '@/components/controls/setting-switch-list/settingSwitch'

/** The switches for notifications about jobs that add transactions automatically. */
export const notificationSettingItems: SettingSwitch[] = [
  {
    key: 'notifyRecurringPlan',
    settingKey: 'notify_recurring_plan',
    icon: 'time',
    title: '定投执行通知',
    desc: '定投确认完成后发送消息，点开可直接查看那笔交易',
    detail: [
      '定投计划确认完成后，消息中心会收到一条通知',
      '点通知里的「立即查看」，可直接打开那笔定投交易详情',
      '关闭后：定投计划照常执行、交易照常生成，只是不再发消息',
    ],
    defaultValue: true,
  },
  {
    key: 'notifyDividendAutoRecord',
    settingKey: 'notify_dividend_auto_record',
    icon: 'money',
    title: '分红自动记账通知',
    desc: '分红自动记账成功后发送消息，点开可直接查看那笔交易',
    detail: [
      '资产开启「分红自动记账」后，每笔记账成功都会收到一条通知',
      '点通知里的「立即查看」，可直接打开那笔分红交易详情',
      '关闭后：分红仍会照常自动记账，只是不再发消息',
    ],
    defaultValue: true,
  },
]
