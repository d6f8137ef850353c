import {
  applyChartTemplate,
  createCategory,
  createChart,
  deleteCategory,
  deleteChart,
  getChartCategory,
  getChartData,
  getCharts,
  getChartTemplates,
  matchScope,
  previewChart,
  reorderCharts,
  updateCategory,
  updateChart,
} from '../../src/api/charts'
import { chartData } from '../books/charts/chartData'
import {
  addChart,
  arrangeCharts,
  changeChart,
  listCategories,
  listCharts,
  readDraft,
  readDrawn,
  requireCategory,
  requireChart,
  saveCategory,
} from '../books/charts/charts'
import { portfoliosIn, readScope } from '../books/charts/scope'
import { applyTemplate, listTemplates } from '../books/charts/templates'
import { serve } from '../http/serve'
import { readYear } from '../input/body'

const thisYear = (today: string) => Number(today.slice(0, 4))

export const charts = [
  serve(getCharts, ({ account, filter_type, tag_value_id }) =>
    listCharts(account, filter_type === 'tag' ? (tag_value_id ?? '') : undefined),
  ),
  serve(getChartData, ({ account, id, time_range, year }) => {
    const data = chartData(account, requireChart(account, id), {
      range: time_range ?? '3m',
      year: year ? readYear(year) : thisYear(account.today),
    })
    return { success: true, display_currency: data.display_currency, data }
  }),
  serve(createChart, ({ account, body }) => ({ id: addChart(account, readDraft(body)) })),
  serve(updateChart, ({ account, id, body }) => changeChart(account, id, body)),
  serve(deleteChart, ({ account, id }) => account.remove('charts', requireChart(account, id).id)),
  serve(previewChart, ({ account, body }) =>
    chartData(account, readDrawn(body), { range: '3m', year: thisYear(account.today) }),
  ),
  serve(reorderCharts, ({ account, body }) => arrangeCharts(account, body.list)),
  serve(matchScope, ({ account, body }) => portfoliosIn(account, readScope(body)).map(({ id }) => ({ id }))),

  serve(getChartCategory, ({ account }) => ({
    id: 'chart_category',
    name: '图表分类',
    color: '#0052D9',
    scope: ['chart'],
    values: listCategories(account),
  })),
  serve(createCategory, ({ account, body }) => {
    const id = account.newId()
    saveCategory(account, id, body)
    return { id }
  }),
  serve(updateCategory, ({ account, id, body }) =>
    saveCategory(account, requireCategory(account, id).id, body),
  ),
  serve(deleteCategory, ({ account, id }) =>
    account.remove('chart_categories', requireCategory(account, id).id),
  ),

  serve(getChartTemplates, () => listTemplates()),
  serve(applyChartTemplate, ({ account, id }) => {
    applyTemplate(account, id)
    return { success: true }
  }),
]
