import type { Asset } from '@/api/assets'
import { assetClassLabel, investMarketLabel, riskLevelLabel } from '@/services/assets/assetAttributes'
import { latestPrice } from '@/services/assets/holdingMoney'
import { formatDateTag } from '@/utils/format'

/** Reports of wrong data about an asset in the catalogue. */

export type FeedbackKind = 'price' | 'basic'

export interface FeedbackForm {
  issue: string
  correct: string
  remark: string
}

export const feedbackForms = {
  price: {
    title: '价格问题反馈',
    about: '当前价格信息',
    type: 'price_issue',
    shown: 'feedback_price_issue_show',
    issues: ['净值不及时', '净值不准确', '币种不对', '其它'],
    correctLabel: '正确价格（选填）',
    correctPlaceholder: '请输入您认为正确的价格',
  },
  basic: {
    title: '基础信息反馈',
    about: '当前资产信息',
    type: 'asset_attribute_issue',
    shown: 'feedback_basic_info_issue_show',
    issues: ['资产大类错误', '投资市场错误', '风险等级错误', '投资类型错误', '其他基础信息问题'],
    correctLabel: '正确值（选填）',
    correctPlaceholder: '请输入您认为正确的值',
  },
} as const

export function attributeFacts(item: Asset): string[] {
  const facts = [
    ['大类', assetClassLabel(item.custom_asset_category)],
    ['市场', investMarketLabel(item.custom_invest_market)],
    ['风险', riskLevelLabel(item.custom_risk_level)],
  ]
  return facts.filter(([, value]) => value).map(([name, value]) => `${name}：${value}`)
}

export function feedbackContent(kind: FeedbackKind, item: Asset, form: FeedbackForm): string {
  const { price, currency } = latestPrice(item)
  const lines: [string, unknown][] =
    kind === 'price'
      ? [
          ['资产代码', item.code],
          ['资产名称', item.name],
          ['资产类型', item.type],
          ['市场', item.market],
          ['净值日期', formatDateTag(item.price_date)],
          ['当前显示净值', price],
          ['币种', currency],
          ['问题类型', form.issue],
          ['用户认为正确净值', form.correct || '未填写'],
          ['补充说明', form.remark || '无'],
        ]
      : [
          ['问题类型', form.issue],
          ['资产名称', item.name],
          ['资产代码', item.code],
          ['资产类型', item.type],
          ['市场', item.market],
          ['资产大类', item.custom_asset_category],
          ['投资市场', item.custom_invest_market],
          ['风险等级', item.custom_risk_level],
          ['投资类型', item.custom_invest_type || item.invest_type],
          ['正确值（选填）', form.correct],
          ['补充说明（选填）', form.remark],
        ]
  const head = kind === 'price' ? '【净值问题反馈】' : '【基础信息问题反馈】'
  return [head, ...lines.map(([name, value]) => `${name}：${value ?? ''}`)].join('\n')
}
