/** The help texts for chart and plan pages, one element per line. Text between ** is bold. */
export interface HelpText {
  title?: string
  lines: string[]
}

export const helpTexts = {
  chart_scope_mode: {
    title: '选择范围模式',
    lines: [
      '**全部**：包含你所有组合，以后新建的组合也会自动算进来。',
      '**仅选中**：只统计你勾选的几个组合，以后新建的组合不会自动加入。',
      '**除选中外**：统计你所有组合但排除你勾的那几个，以后新建的组合会自动算进来。',
      '**按组合标签**：高级用法，按组合标签动态选范围，调整标签后图表范围自动更新。',
    ],
  },
  chart_scope_portfolio_list: {
    lines: ['在这里勾选具体的组合。不可编辑表示当前模式下默认全选。'],
  },
  chart_scope_mode_portfolio_tag: {
    lines: [
      '高级用法：按组合标签动态选范围，比如只统计带"分析场景=养老"标签的组合。以后调整组合标签，相关图表范围会自动更新。',
    ],
  },
  chart_scope_tag_vs_chart_tag: {
    lines: ['这里的组合标签决定统计哪些组合的资产。'],
  },
  chart_scope_tag_match_preview: {
    lines: [
      '这里会显示当前匹配到的组合，方便确认图表实际统计范围，后续新增的匹配的组合也会自动加入图表数据范围。',
    ],
  },
  chart_step2_composition_intro: {
    title: '看构成 / 分布',
    lines: [
      '想了解你的资产现在是怎么分布的，比如各行业占比、各账户占比，选这类。本类下：',
      '• **饼图**：单层占比，分类少时最直观',
      '• **条形图**：单层对比，分类多时一眼看清差异',
      '• **旭日图**：多层级环形占比（如"风险等级 > 投资市场"）',
      '• **桑基图**：多层级流向图，看资金从一类流向另一类',
    ],
  },
  chart_step2_trend_intro: {
    title: '看变化趋势',
    lines: [
      '想看一段时间内的变化，比如总资产逐月变化、各类别比例随时间演变，选这类。本类下：',
      '• **折线图**：趋势曲线，最适合看走势',
      '• **面积图**：带面积填充，看多类叠加效果',
    ],
  },
  chart_step3_dimension: {
    lines: ['看组合分布 = 每个组合是一个数据点；看资产分布 = 每个资产是一个数据点（更细，但点会更多）'],
  },
  chart_step3_tag_type: {
    lines: ['用什么把数据分组？比如选"行业"就按行业分；选"账户类型"就按账户分'],
  },
  chart_step3_hierarchy_layer: {
    lines: ['第 1 层是最大的分类，往外/往右越细。例：风险等级 > 投资市场 > 资产类别'],
  },
  chart_step3_trend_values: {
    lines: ['趋势图最多展示 5 条线，避免图表太乱。比如行业有 20 个，挑你最关心的 5 个看变化'],
  },
  chart_edit_family_locked: {
    lines: ['想换成完全不同结构的图（比如趋势改构成），需要重新新建一张'],
  },
  chart_edit_tag_type_change: {
    lines: ['新标签类型下的可选值不同，所以需要重新选'],
  },
  chart_edit_dimension_locked: {
    lines: ['维度不能改，因为它决定了能选哪些标签类型；想换维度请新建'],
  },
  rebalance_overview: {
    title: '配置概览怎么看',
    lines: [
      '上下两条是同一批分类：上面是**目标**（你想达到的占比），下面是**实际**（你现在的占比）。',
      '颜色一一对应（同一个分类在两条里同色），所以**两条的边界错开多少，就是偏离多少**。',
      '**点色块**：下钻看这个分类里面的细分；没有细分了就打开该分类的资产清单。',
      '目标条上的**留白**表示还没设目标的占比。',
      '色块太窄放不下字时会自动缩小字号、名称折行；仍放不下就不标字（点它看明细，或看下方列表）。',
    ],
  },
} satisfies Record<string, HelpText>
