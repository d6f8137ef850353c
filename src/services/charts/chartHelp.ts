export interface ChartHelpContent {
  title: string
  sections: {
    /** An emoji. */
    icon: string
    name: string
    items: string[]
  }[]
}

function layeredChartHelp(title: string, structure: string[], gestures: string[], tips: string[]) {
  return {
    title,
    sections: [
      { icon: '📊', name: '图表结构', items: structure },
      { icon: '👆', name: '交互操作', items: gestures },
      { icon: '💡', name: '使用技巧', items: tips },
    ],
  }
}

export const chartHelp: Partial<Record<string, ChartHelpContent>> = {
  sunburst: layeredChartHelp(
    '旭日图 · 多层级构成分析',
    ['从内到外是父级到子级的层级关系', '每个扇区的弧长代表其占比大小', '同一色系的扇区属于同一父级分支'],
    [
      '点击任意扇区：聚焦到该分支，下钻查看子级',
      '点击中心区域：返回上一级',
      '点击下方图例：展开 / 折叠对应层级',
    ],
    [
      '点击右上角全屏按钮，图表会变大很多，查看更清晰',
      '全屏后可以勾选「金额」「比例」标签显示更多信息',
      '层级太多导致标签拥挤时，强烈推荐全屏查看',
    ],
  ),
  sankey: layeredChartHelp(
    '桑基图 · 资金流向分析',
    [
      '节点高度代表数值大小，连接线宽度代表流向占比',
      '同源同色：从同一父节点流出的为同一色系',
      '从左到右逐层展开层级关系',
    ],
    [
      '点击节点：高亮该节点的所有关联路径',
      '长按连接线：查看具体流向数值',
      '点击下方图例：展开 / 折叠对应层级',
    ],
    [
      '点击右上角全屏按钮，自动横屏展示，效果最佳',
      '横屏全屏时可勾选「金额」「比例」标签显示更多信息',
      '横屏比竖屏更适合桑基图，强烈推荐全屏查看',
    ],
  ),
  allocation_tree: layeredChartHelp(
    '构成明细 · 多层级占比分析',
    [
      '以表格形式展示各层级资产的占比明细',
      '支持1-6层维度，可逐层展开/折叠查看子级',
      '可设置目标占比，直观对比实际与目标差距',
    ],
    [
      '点击有子级的行：展开或折叠子级',
      '顶部标签：切换显示金额、目标%、GAP、持仓收益、累计收益等列',
      '导航栏「目标」：进入目标占比设置页面',
    ],
    [
      'GAP列颜色：绿色=偏差≤2%，黄色=偏差2%-10%，红色=偏差>10%',
      '持仓收益、累计收益仅统计已开启对应功能且有有效值的资产',
      '目标占比只需设置最末级，上级会自动汇总',
      '总目标不能超过100%',
    ],
  ),
}
