import type { Component } from 'vue'
import type { Route } from '@/platform/pages'

type Flag = 'pull-down' | 'dark-pull-down' | 'turns' | 'system-bar'
type Row = [path: string, title: string, ...flags: Flag[]]

/** The four tabs; their order is that of the bar. */
const tabs = ['pages/home/home', 'pages/portfolio/portfolio', 'pages/analysis/index', 'pages/my/my']

export const entryPage = tabs[0]!
export const signInPage = 'pages/login/login'

const table: [folder: string, rows: Row[]][] = [
  [
    'pages',
    [
      ['home/home', 'Velmora', 'pull-down'],
      ['portfolio/portfolio', '资产组合'],
      ['analysis/index', '分析中心', 'pull-down'],
      ['analysis/profit/pages/holding-rank', ''],
      ['analysis/profit/pages/daily-detail', ''],
      ['analysis/profit/pages/today-rank', ''],
      ['analysis/profit/pages/cumulative-rank', ''],
      ['analysis/profit/pages/xirr-rank', ''],
      ['analysis/profit/pages/unmaintained-assets', ''],
      ['analysis/dividend/index', ''],
      ['analysis/dividend/timeline', ''],
      ['analysis/dividend/ranking', ''],
      ['analysis/dividend/forecast', ''],
      ['analysis/liability/index', '负债分析'],
      ['my/my', '个人中心'],
      ['login/login', '登录'],
    ],
  ],
  [
    'subpages/insurance',
    [
      ['list', '保单管理'],
      ['detail', '保单详情'],
      ['edit', '编辑保单'],
      ['ocr', '图片识别'],
    ],
  ],
  [
    'subpages/cash',
    [
      ['account', '现金账户'],
      ['settings', '现金账户设置'],
      ['interest', '余额计息'],
    ],
  ],
  [
    'subpages/valuation',
    [
      ['list', '估值资产'],
      ['detail', '资产详情'],
    ],
  ],
  [
    'subpages/goal-account',
    [
      ['list', '目标账户'],
      ['detail', '目标账户'],
      ['edit', '编辑目标账户'],
      ['select-assets', '添加资产'],
      ['sort', '调整目标顺序'],
    ],
  ],
  [
    'subpages/portfolio',
    [
      ['tag-manager/tag-manager', '标签管理'],
      ['detail/detail', '组合详情'],
      ['portfolio-xirr/portfolio-xirr', '组合年化'],
      ['display-settings/display-settings', '显示设置'],
      ['portfolio-display-settings/portfolio-display-settings', '组合显示设置'],
      ['portfolio-sort/portfolio-sort', '调整组合顺序'],
      ['asset-sort/asset-sort', '调整资产顺序'],
      ['tag-type-sort/tag-type-sort', '调整标签顺序'],
      ['tag-value-sort/tag-value-sort', '调整标签值顺序'],
      ['system-assets/system-assets', '添加系统资产'],
      ['add-asset/add-asset', ''],
      ['add-asset-recurring/add-asset-recurring', '从定投开始'],
      ['history/history', '资产历史记录', 'pull-down'],
      ['assets-rank/assets-rank', '资产持仓榜', 'pull-down'],
      ['asset-tag-filter/asset-tag-filter', ''],
      ['move-asset/move-asset', '移动资产'],
      ['batch-tag/batch-tag', ''],
      ['dividend-preference/index', ''],
    ],
  ],
  [
    'subpages/asset',
    [
      ['align-asset/align-asset', '数据校准'],
      ['profit-settings/profit-settings', '收益设置'],
      ['update-status/update-status', '资产更新状态'],
      ['simple-transactions/simple-transactions', '补录历史'],
      ['simple-transactions/vision-trade-import', '截图导入'],
      ['simple-transactions/statement-asset-select', '选择资产'],
      ['simple-transactions/statement-prompt', '复制提示词'],
      ['simple-transactions/statement-paste', '粘贴表格'],
      ['simple-transactions/statement-preview', '确认导入'],
      ['detail/detail', '资产详情'],
      ['flow-analysis/flow-analysis', '收益拆解'],
    ],
  ],
  [
    'subpages/analysis',
    [
      ['wizard/wizard', '图表向导'],
      ['edit/edit', '编辑图表'],
      ['category-manage/category-manage', '管理分类标签'],
      ['target-setting/target-setting', '设置目标占比'],
      ['templates/templates', '图表模板库'],
      ['chart-fullscreen/chart-fullscreen', '图表详情', 'turns'],
      ['preview/preview', '预览图表'],
      ['configuration/overview', '配置总览', 'pull-down'],
      ['configuration/equity', '权益穿透', 'pull-down'],
      ['configuration/contribution', '贡献明细', 'pull-down'],
      ['configuration/asset-breakdown-detail', '资产明细'],
      ['configuration/index-detail', '指数详情', 'pull-down'],
      ['configuration/fund-holdings', '基金持仓', 'pull-down'],
      ['analysis-settings/analysis-settings', '分析页设置'],
      ['chart-sort/chart-sort', '调整图表顺序'],
      ['dividend-record/record', '补录分红'],
      ['dividend-history/record', '历史分红'],
    ],
  ],
  [
    'subpages/home',
    [
      ['home-settings/home-settings', '首页管理'],
      ['survey/survey', '问卷'],
    ],
  ],
  [
    'subpages/transaction',
    [
      ['record/record', '记一笔'],
      ['record/record-custom', '记一笔'],
      ['list/list', '交易记录', 'pull-down'],
      ['pending-transactions/pending-transactions', '待补全交易'],
      ['detail/detail', '交易详情'],
      ['recurring-records', '定投记录', 'pull-down'],
      ['portfolio-records', '交易记录', 'pull-down'],
      ['account-records', '交易记录', 'pull-down'],
      ['recurring-center/recurring-center', '', 'pull-down'],
    ],
  ],
  [
    'subpages/my',
    [
      ['feedback', '意见反馈'],
      ['help-feedback/help-feedback', ''],
      ['feedback-detail/feedback-detail', ''],
      ['feedback-list/feedback-list', '我的反馈'],
      ['about/about', ''],
      ['data-export/data-export', '数据导出'],
      ['data-import/data-import', '数据导入'],
      ['data-import/asset-picker', '选择资产'],
      ['data-import/e-account-import', '基金E账户导入'],
      ['data-import/vision-import', '导入持仓'],
      ['data-import/import-history', '导入历史'],
      ['data-import/import-detail', '导入详情'],
      ['auto-update-setting/auto-update-setting', ''],
      ['edit-profile/edit-profile', '编辑个人资料'],
      ['bind-phone/bind-phone', '绑定手机号'],
      ['account-settings/account-settings', '账号与安全'],
      ['common-settings/common-settings', '常用设置'],
      ['bind-email/bind-email', '绑定邮箱'],
      ['password/password', '密码管理'],
      ['delete-account/delete-account', '注销账户'],
      ['scan-login-confirm/scan-login-confirm', '扫码登录确认'],
      ['web-version/web-version', '在电脑上使用'],
    ],
  ],
  [
    'subpages/common',
    [
      ['feature-center/feature-center', '功能中心'],
      ['document/document', '文档'],
      ['webview/webview', '加载中...', 'system-bar'],
    ],
  ],
  [
    'subpages/notification',
    [
      ['list', ''],
      ['detail', ''],
    ],
  ],
  [
    'subpages/admin',
    [
      ['index', ''],
      ['task-list/task-list', '定时任务'],
      ['task-status/task-status', '任务执行状态'],
      ['dashboard/dashboard', '运营看板'],
      ['feedback-list/feedback-list', '反馈管理'],
      ['feedback-detail/feedback-detail', '反馈详情'],
      ['version-list/version-list', '版本管理'],
      ['version-form/version-form', '版本发布'],
      ['daily-quote/index', '今日行情（含估算）', 'pull-down', 'dark-pull-down'],
    ],
  ],
  [
    'subpages/liability',
    [
      ['detail/detail', '负债详情'],
      ['manage/manage', ''],
      ['repayment-plan/repayment-plan', '还款计划'],
      ['settings/settings', '负债设置'],
    ],
  ],
  [
    'subpages/monitor',
    [
      ['price-anchor/index', '', 'pull-down'],
      ['price-anchor/anchors-batch', ''],
    ],
  ],
  [
    'subpages/rebalance',
    [
      ['index', '资产配置', 'pull-down'],
      ['target-setting', '设置目标'],
      ['select-plan', '选择配置方案'],
      ['create/wizard', '新建方案'],
      ['create/scope', '资产范围'],
    ],
  ],
  [
    'subpages/index-cost',
    [
      ['overview', '指数分析'],
      ['all-indexes', '全部指数'],
      ['index-sort', '调整指数顺序'],
      ['index', '指数分析'],
      ['add-index', '添加指数'],
      ['select-assets', '选择资产'],
      ['records', '买卖记录'],
    ],
  ],
  ['subpages/daily-quote', [['index', '今日行情', 'pull-down', 'dark-pull-down']]],
]

/** The pages that load with the app, each by its path. */
const pageFiles = import.meta.glob<Component>('./pages/**/*.vue', { import: 'default' })
/** One unit for each area: its index names the area's pages by their paths in its folder. */
const areas = import.meta.glob<Record<string, Component>>('./subpages/*/index.ts', { import: 'default' })

/** Fetches the app's own pages ahead: a tab opens at once, also where the network has gone. */
export function fetchPages(): void {
  for (const load of Object.values(pageFiles)) load().catch(() => {})
}

async function loadPage(folder: string, path: string): Promise<Component> {
  const built =
    folder === 'pages'
      ? await pageFiles[`./pages/${path}.vue`]?.()
      : (await areas[`./${folder}/index.ts`]?.())?.[path]
  return built ?? (await import('./components/shell/coming-page/coming-page.vue')).default
}

const listed: Route[] = table.flatMap(([folder, rows]) =>
  rows.map(([name, title, ...flags]) => {
    const path = `${folder}/${name}`
    const tab = tabs.indexOf(path)
    return {
      path,
      title,
      load: () => loadPage(folder, name),
      tab: tab < 0 ? undefined : tab,
      pullDown: flags.includes('pull-down'),
      darkPullDown: flags.includes('dark-pull-down'),
      turns: flags.includes('turns'),
      systemBar: flags.includes('system-bar'),
    }
  }),
)

/** Every control side by side, in all its states; the delivered app doesn't have it. */
const gallery: Route[] = import.meta.env.DEV
  ? [
      {
        path: 'subpages/common/gallery',
        title: '组件',
        load: async () => (await import('./subpages/gallery/gallery.vue')).default,
      },
    ]
  : []

export const routes = [...listed, ...gallery]
