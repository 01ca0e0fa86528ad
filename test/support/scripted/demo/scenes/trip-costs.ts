/*
 * Holds a question about an attached CSV file of payments, in English and Chinese, with a single
 * answer from A whose claims are all calculations on the file's rows.
 */
import type { SceneIn } from '../scene'

/**
 * The sums must follow the rows: 240 + 84 + 45 + 42 + 69 = 480, a third is 160, and Ben's 84 + 42
 * = 126 leaves him 34 short. The debts 34 + 46 make up Anna's 80. Each Chinese amount is five
 * times the English one, so 2400, 800, 170 and 230 follow likewise.
 */
export const tripCosts: SceneIn = {
  en: {
    question: 'The three of us share all costs of the trip equally. Who owes whom how much?',
    file: {
      name: 'trip.csv',
      text: `Paid by,What for,Dollars
Anna,Cottage,240
Ben,Groceries,84
Cara,Petrol,45
Ben,Boat hire,42
Cara,Last evening,69
`,
    },
    A: {
      says: `Ben owes Anna $34, and Cara owes her $46.

You spent $480 together, which makes $160 for each of you:

| | Paid | Share | Balance |
|---|---|---|---|
| Anna | $240 | $160 | gets $80 |
| Ben | $126 | $160 | owes $34 |
| Cara | $114 | $160 | owes $46 |`,
      claims: [
        { text: 'The five payments add up to $480, which is $160 for each of three.', kind: 'calculation' },
        { text: 'Anna paid $240, Ben $126 and Cara $114.', kind: 'calculation' },
        { text: 'Ben is $34 short of his share, and Cara $46 of hers.', kind: 'calculation' },
      ],
    },
  },
  zh: {
    question: '这次旅行的花费三个人平摊，谁该给谁多少钱？',
    file: {
      name: '旅行花费.csv',
      text: `谁付的,用途,金额（元）
小安,民宿,1200
小北,买菜,420
小陈,加油,225
小北,租船,210
小陈,最后一晚聚餐,345
`,
    },
    A: {
      says: `小北给小安 170 元，小陈给小安 230 元。

一共花了 2400 元，每人应付 800 元：

| | 已付 | 应付 | 差额 |
|---|---|---|---|
| 小安 | 1200 元 | 800 元 | 收回 400 元 |
| 小北 | 630 元 | 800 元 | 补 170 元 |
| 小陈 | 570 元 | 800 元 | 补 230 元 |`,
      claims: [
        { text: '五笔花费一共 2400 元，三个人每人 800 元。', kind: 'calculation' },
        { text: '小安付了 1200 元，小北 630 元，小陈 570 元。', kind: 'calculation' },
        { text: '小北少付了 170 元，小陈少付了 230 元。', kind: 'calculation' },
      ],
    },
  },
}
