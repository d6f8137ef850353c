import type { Picture } from './help-picture.vue'

/** A page of the app's own help. Keep it short, and link to the page where users can try it. */
export interface Topic {
  title: string
  /** A summary in one or two sentences. */
  lead: string
  picture?: Picture
  parts: { title: string; lines: string[] }[]
  /** The page of the app that the topic is about. */
  place?: { text: string; page: string }
}

const analysis = { text: '打开分析中心', page: '/pages/analysis/index' }

/** The topics by the last part of the article's URL, in reading order. */
export const topics: Record<string, Topic> = {
  'quick-start': {
    title: '快速上手',
    lead: '把分散在券商、基金平台和银行里的钱记到一本账里，大约需要十分钟。',
    picture: {
      kind: 'steps',
      steps: [
        ['建组合', '按用途分'],
        ['加资产', '录入持仓'],
        ['记交易', '有变动时'],
        ['看分析', '每天更新'],
      ],
    },
    parts: [
      {
        title: '先录现在，再补过去',
        lines: [
          '老持仓只要填现在的份额和成本，不必翻出多年前的每一笔交易。',
          '以后想看年化收益率，再补录历史交易。',
        ],
      },
      {
        title: '价格不用自己填',
        lines: ['股票、基金等系统资产的价格每个交易日自动更新。房子、存款这类自定义资产由你自己更新。'],
      },
    ],
    place: { text: '去新建组合', page: '/pages/portfolio/portfolio' },
  },
  'create-portfolio': {
    title: '创建组合',
    lead: '组合是一组资产的文件夹。可以按用途分，如养老、教育；也可以按账户分，如某家券商。',
    picture: {
      kind: 'steps',
      steps: [
        ['新建组合', '起个名字'],
        ['点「添加」', '在组合里'],
        ['选资产', '搜名称代码'],
        ['填持仓', '份额和成本'],
      ],
    },
    parts: [
      {
        title: '添加资产的两种方式',
        lines: [
          '最新持仓快照：已经持有一段时间，直接填现在的份额和成本。',
          '首次买入交易：刚买的，或只买过一次的，填那一笔买入。',
        ],
      },
      {
        title: '资产很多时',
        lines: ['在组合里点「添加」，选数据导入：可以上传持仓截图，或基金E账户导出的 Excel。'],
      },
    ],
    place: { text: '打开组合', page: '/pages/portfolio/portfolio' },
  },
  'profit-introduction': {
    title: '持仓收益与累计收益',
    lead: '持仓收益看手里这份现在赚了多少，累计收益看从第一笔买入到今天一共赚了多少。',
    picture: {
      kind: 'sum',
      parts: [
        { label: '持仓收益', figure: '+1,400', share: 7 },
        { label: '已实现收益', figure: '+600', share: 3, tone: 'second' },
      ],
      total: '累计收益 +2,000',
    },
    parts: [
      {
        title: '图里的例子',
        lines: [
          '以 10 元买入 1,000 份，12 元时卖出 300 份，已实现收益 300 × 2 = 600。',
          '剩下 700 份现价 12 元，持仓收益 700 × 2 = 1,400。',
        ],
      },
      {
        title: '数字和平台对不上？',
        lines: [
          '多半是有交易或现金分红没有记。补上那几笔，或在「数据校准」里填平台显示的数字，以后从那天起接着算。',
          '记下的现金分红也算收益。清仓后没有持仓收益，累计收益会保留。',
        ],
      },
    ],
    place: analysis,
  },
  'profit-split': {
    title: '收益拆解',
    lead: '同一项资产有两种成本：一种看现在这份仓位，一种看整只资产的总账。',
    picture: {
      kind: 'level',
      label: '现价 12.00',
      levels: [
        { label: '持仓成本价 9.00', at: 0.52 },
        { label: '保本价 8.33', at: 0.8 },
      ],
    },
    parts: [
      {
        title: '图里的例子',
        lines: [
          '10 元买 1,000 份，8 元再买 1,000 份，11 元卖出 500 份，还剩 1,500 份。',
          '持仓成本价：18,000 ÷ 2,000 = 9.00。卖出不改变剩余份额的成本。',
          '保本价：(18,000 − 5,500) ÷ 1,500 = 8.33。卖出赚到的钱，摊低了剩余份额的成本。',
        ],
      },
      {
        title: '看哪一个',
        lines: ['想知道现在浮盈多少，看持仓成本价。想知道跌到多少才会亏，看保本价。'],
      },
      {
        title: '先确认交易完整',
        lines: ['收益拆解按你记录的全部交易计算，少一笔结果就不准，所以第一次打开时要先确认。'],
      },
    ],
  },
  'fx-pnl': {
    title: '汇率损益',
    lead: '持有美元、港币等外币资产时，收益有两个来源：资产自己的涨跌，和汇率的变化。',
    picture: {
      kind: 'sum',
      parts: [
        { label: '资产表现', figure: '+720', share: 18 },
        { label: '汇率损益', figure: '+200', share: 5, tone: 'second' },
      ],
      total: '总收益 +920',
    },
    parts: [
      {
        title: '图里的例子',
        lines: [
          '汇率 7.00 时买入 1,000 美元，花了 7,000 元。后来涨到 1,100 美元，汇率变成 7.20，值 7,920 元。',
          '资产涨了 100 美元，按现在的汇率是 720 元。其余 200 元来自汇率。',
        ],
      },
      {
        title: '什么时候看得到',
        lines: [
          '汇总币种是人民币时，外币资产会显示这两部分。选其他汇总币种时，收益不含汇率的变化，所以不拆解。',
          '不想看可以在「常用设置」里关闭，收益的总数不变。',
        ],
      },
    ],
    place: { text: '打开常用设置', page: '/subpages/my/common-settings/common-settings' },
  },
  'profit-analysis': {
    title: '收益分析',
    lead: '分析中心的「收益」页把所有组合放在一起，看赚了多少、哪天赚的、谁赚的。',
    parts: [
      {
        title: '从哪里看起',
        lines: [
          '收益总览：持仓收益和累计收益各是多少，覆盖了多少资产。',
          '每日收益分析：在日历上看每天、每月的盈亏。点一天，看是哪些资产带来的。',
          '排行：按持仓收益、累计收益或年化收益率，给资产排名。',
        ],
      },
      {
        title: '覆盖率不到 100%',
        lines: ['有些资产还没有成本或累计收益，不在汇总里。点收益旁的说明，就能找到它们并补上。'],
      },
    ],
    place: analysis,
  },
  'allocation-analysis': {
    title: '配置分析',
    lead: '看钱分布在哪里：股票还是债券，中国还是海外，以及基金背后真正持有什么。',
    parts: [
      {
        title: '三张分布图',
        lines: [
          '资产大类、投资市场和风险等级。市场按钱真正投向哪里算：在 A 股上市的标普 500 基金算美股。',
          '自定义资产要先设置对应的属性，才会计入。',
        ],
      },
      {
        title: '权益穿透',
        lines: [
          '把基金拆成它持有的股票，和你直接持有的加在一起，看行业是否扎堆、是否重复买了同一家公司。',
          '主动基金只披露部分重仓股，所以穿透率通常到不了 100%。',
        ],
      },
    ],
    place: analysis,
  },
  'dividend-analysis': {
    title: '分红分析',
    lead: 'A 股、港股、美股和基金的分红会按公告自动算出，你只要确认记账。',
    picture: {
      kind: 'steps',
      steps: [
        ['公告', '预计金额'],
        ['除权日', '按当天份额'],
        ['到账', '等你确认'],
        ['记账', '计入收益'],
      ],
    },
    parts: [
      {
        title: '应得多少',
        lines: ['每份分红 × 除权日持有的份额，这是税前金额。实际到账不同，记账时可以改。'],
      },
      {
        title: '不想每次都点',
        lines: [
          '在「分红方式批量设置」里选现金分红或红利再投，并开启自动记账，到账后会自己记好并发消息给你。',
        ],
      },
      {
        title: '列表里没有的分红',
        lines: ['使用 Velmora 之前的分红，或自动数据里没有的，点「手动补录」填进去。'],
      },
    ],
    place: { text: '打开分红方式批量设置', page: '/subpages/portfolio/dividend-preference/index' },
  },
  'tag-system': {
    title: '标签',
    lead: '标签让你按自己的想法给资产分组，不受组合的限制。',
    picture: {
      kind: 'steps',
      steps: [
        ['建类型', '如：用途'],
        ['写标签值', '养老、应急'],
        ['打标签', '组合或资产'],
        ['看分布', '自定义图表'],
      ],
    },
    parts: [
      {
        title: '一种类型，几个标签值',
        lines: ['类型是问题，标签值是答案。「用途」是类型，「养老」「应急」「教育」是它的标签值。'],
      },
      {
        title: '一次给很多资产打标签',
        lines: ['打开组合，在管理菜单里选「批量打标签」。'],
      },
    ],
    place: { text: '打开标签管理', page: '/subpages/portfolio/tag-manager/tag-manager' },
  },
  'custom-analysis': {
    title: '自定义图表',
    lead: '想看的角度现成的页面里没有，就自己做一张图，四步就好。',
    picture: {
      kind: 'steps',
      steps: [
        ['范围', '哪些组合'],
        ['类型', '哪种图'],
        ['配置', '按什么分'],
        ['预览', '起名保存'],
      ],
    },
    parts: [
      {
        title: '不想从头做',
        lines: ['模板库里有现成的图，点「使用」就会加到你的分析页，之后可以再改。'],
      },
      {
        title: '按自己的分类看',
        lines: ['第三步可以选你建的标签类型，例如看养老和应急各占多少。'],
      },
    ],
    place: { text: '打开图表模板库', page: '/subpages/analysis/templates/templates' },
  },
  'recurring-plan': {
    title: '定投',
    lead: '设好金额和日子，Velmora 会按计划替你记账。它只记账，不会动用你的钱。',
    picture: {
      kind: 'steps',
      steps: [
        ['到执行日', '休市则顺延'],
        ['等净值', '公布后成交'],
        ['记一笔', '份额算好'],
      ],
    },
    parts: [
      {
        title: '和平台保持一致',
        lines: ['频率、扣款日、金额和手续费按你在平台上的设置填写。某一期没扣款，在定投记录里撤销那一期。'],
      },
      {
        title: '暂停和恢复',
        lines: ['暂停后不再产生新的定投，已在途的照常成交。恢复时从当天重新排期，错过的不会补做。'],
      },
    ],
    place: { text: '打开定投中心', page: '/subpages/transaction/recurring-center/recurring-center' },
  },
  'index-cost': {
    title: '指数成本',
    lead: '把你买过的指数基金换算成指数点位，看自己平均买在多少点。',
    picture: {
      kind: 'level',
      label: '当前点位',
      levels: [{ label: '成本点位', at: 0.62 }],
    },
    parts: [
      {
        title: '怎么看',
        lines: [
          '当前点位高于成本点位，说明指数涨过了你的平均买入位置。',
          '成本点位包含已经卖出赚到的钱，所以盈利卖出后会降低。',
        ],
      },
      {
        title: '有的资产没有计入',
        lines: ['已清仓的、卖出金额不低于买入金额的，以及买卖当天没有点位数据的资产，不参与计算。'],
      },
    ],
    place: { text: '打开指数分析', page: '/subpages/index-cost/overview' },
  },
  update: {
    title: '如何更新',
    lead: '更新不会影响账本：数据保存在你的账户里，重新登录就能看到。',
    parts: [
      {
        title: '手机 App',
        lines: [
          '在「我的 → 关于我们」点「检查更新」，有新版本时点「立即更新」。',
          '如果没有自动跳转，打开手机的应用市场，搜索 Velmora，点「更新」。',
        ],
      },
      { title: '网页版', lines: ['浏览器里打开的总是最新版本，刷新页面即可。'] },
    ],
    place: { text: '打开关于我们', page: '/subpages/my/about/about' },
  },
}
