/** The sidebar, and the names of the effort levels. */
import type { TextTree } from '../text-tree'

export const SIDEBAR_TEXTS = {
  appName: ['{{product}}', '{{product}}'],
  collapse: ['Collapse sidebar', '收起侧栏'],
  expand: ['Expand sidebar', '展开侧栏'],
  home: ['Home', '首页'],
  loadMore: ['Load more', '加载更多'],
  summaryPending: ['Organizing', '正在整理'],
  listIncomplete: ['Still listing your questions. Nothing is lost.', '正在重新列出你的问题，内容都还在。'],
  settings: ['Settings', '设置'],
  icons: {
    'new': ['＋', '＋'],
    search: ['⌕', '⌕'],
    settings: ['\u2699\uFE0E', '\u2699\uFE0E'],
    more: ['⋯', '⋯'],
  },
  shortcut: {
    'new': ['⌘N', '⌘N'],
    search: ['⌘K', '⌘K'],
  },
  search: {
    label: ['Search', '搜索'],
    placeholder: ['Search…', '搜索…'],
    resultsHeading: ['Search results', '搜索结果'],
    searching: ['Searching…', '正在搜索…'],
    kinds: {
      goal: ['Goal', '目标'],
      summary: ['Summary', '摘要'],
      task: ['Task', '任务'],
      final: ['Final answer', '最终答案'],
      review: ['Review', '复核'],
      outcome: ['Outcome', '结果'],
      tool: ['Tool', '工具'],
    },
  },
  language: {
    // A user who steers by voice says what stands on the button, so the button's name holds that.
    toggle: ['Switch language', '切换语言：EN'],
    short: ['中', 'EN'],
    saveFailed: [
      "{{product}} couldn't switch languages because the setting wasn't saved. Try again.",
      '{{product}} 未能保存语言设置，因此没有切换语言。请重试。',
    ],
  },
  menu: {
    open: ['Actions for {{title}}', '{{title}} 的操作'],
    pin: ['Pin', '置顶'],
    rename: ['Rename', '重命名'],
    archive: ['Archive', '归档'],
    delete: ['Delete', '删除'],
    deletePending: ['Stopping and deleting…', '正在停止并删除…'],
    deleteFailed: ['Could not complete deletion. Please try again.', '未能完成删除，请重试。'],
  },
  dialog: {
    cancel: ['Cancel', '取消'],
    effortLevels: {
      minimal: ['Minimal', '极低'],
      low: ['Low', '低'],
      medium: ['Medium', '中'],
      high: ['High', '高'],
      xhigh: ['Extra high', '超高'],
      max: ['Max', '最高'],
      ultra: ['Ultra', '极限'],
    },
  },
} as const satisfies TextTree
