import { explain } from '@/utils/toast'

export const explainLinkedPair = () =>
  explain(
    '交易关联说明',
    '主交易：你主动创建的交易记录，如买入某资产\n从交易：系统自动生成的对手交易，如关联资产的卖出/转出\n\n两笔交易强绑定，删除时会一并删除',
  )
