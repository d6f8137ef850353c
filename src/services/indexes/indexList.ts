import type { IndexOverview, IndexOverviewItem, IndexPreference, SupportedIndex } from '@/api/indexes'
import { getIndexDisplayName, shortIndexCode } from '@/services/allocation/contribution'
import { isGiven } from '@/utils/figures'
import { levelText } from './figures'

/** The list of indexes, and the actions for each. */

export const indexesOf = (overview: IndexOverview | undefined): IndexOverviewItem[] =>
  Array.isArray(overview?.indexes) ? overview.indexes : []

export const nameOf = (index: Pick<IndexOverviewItem, 'index_name' | 'index_short_name'>) =>
  getIndexDisplayName(index.index_name, index.index_short_name)

/** The text for an empty list, and whether the user can request an index. */
export function emptyWords(overview: IndexOverview | undefined) {
  if (overview?.empty_reason === 'no_asset') {
    return {
      title: '还没有可分析的指数',
      text: '先添加你的持仓资产，系统会自动识别这些资产对应的指数',
      asks: false,
    }
  }
  const count = overview?.supported_index_count ?? 0
  return {
    title: '暂无已支持的指数',
    text: `你持有的资产暂未匹配到已支持的指数（当前支持 ${count} 个）。我们会持续扩展支持的指数。`,
    asks: overview?.empty_reason === 'no_matched_index',
  }
}

/** The index after a change of its display settings. */
export function withPreference(item: IndexOverviewItem, change: IndexPreference): IndexOverviewItem {
  const changed = { ...item, ...change }
  const visible = !changed.is_hidden && (changed.has_position || changed.force_show)
  return { ...changed, visible }
}

/** The action for an index: show a hidden one, hide a held one, or add others to the main list or remove them. */
export function actionFor(item: IndexOverviewItem): { text: string; change: IndexPreference } {
  const { is_hidden, has_position, force_show } = item
  if (is_hidden) {
    return { text: '显示', change: { is_hidden: false, ...(!has_position && { force_show: true }) } }
  }
  if (has_position) return { text: '隐藏', change: { is_hidden: true } }
  return force_show
    ? { text: '取消显示', change: { force_show: false } }
    : { text: '显示在主列表', change: { force_show: true } }
}

type SectionKey = 'shown' | 'hidden' | 'cleared' | 'others'

interface Row {
  code: string
  name: string
  shortCode: string
  /** Undefined for an index that the user never held. */
  item?: IndexOverviewItem
}

export interface IndexSection {
  key: SectionKey
  title: string
  rows: Row[]
}

/** All indexes that match the search, grouped by whether they are shown. */
export function sectionsOf(
  items: IndexOverviewItem[],
  supported: SupportedIndex[],
  query: string,
): IndexSection[] {
  const isFound = matching(query)
  const listedCodes = new Set(items.map(({ index_code }) => index_code))
  const rowsThat = (fits: (item: IndexOverviewItem) => boolean) =>
    items
      .filter((item) => fits(item) && isFound(item.index_name, item.index_short_name, item.index_code))
      .map((item) => ({
        code: item.index_code,
        name: nameOf(item),
        shortCode: shortIndexCode(item.index_code),
        item,
      }))
  const others = supported
    .filter(({ code, name, short_name }) => !listedCodes.has(code) && isFound(name, short_name, code))
    .map(({ code, name, short_name }) => ({
      code,
      name: getIndexDisplayName(name, short_name),
      shortCode: shortIndexCode(code),
    }))
  const section = (key: SectionKey, title: string, rows: Row[]) => ({
    key,
    rows,
    title: `${title} ${rows.length}`,
  })
  return [
    section(
      'shown',
      '显示中',
      rowsThat(({ visible }) => visible),
    ),
    section(
      'hidden',
      '已隐藏',
      rowsThat(({ is_hidden }) => is_hidden),
    ),
    section(
      'cleared',
      '已清仓',
      rowsThat((item) => !item.has_position && !item.is_hidden && !item.force_show),
    ),
    section('others', '未持有', others),
  ]
}

export function matching(query: string) {
  const searchText = query.trim().toLowerCase()
  return (...texts: (string | null | undefined)[]) =>
    texts.some((text) => (text ?? '').toLowerCase().includes(searchText))
}

/** The details that distinguish an index in the search results. */
export const supportedFacts = ({ code, current_point, as_of_date }: SupportedIndex, isAdded: boolean) =>
  [code, isGiven(current_point) && `最新点位 ${levelText(current_point)}`, as_of_date, isAdded && '已添加']
    .filter(Boolean)
    .join(' · ')
