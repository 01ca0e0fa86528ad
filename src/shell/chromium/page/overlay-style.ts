/**
 * The look of everything the overlay draws, light or dark with the page. The colours are those of the page's design
 * tokens, under the same names. They are set here and not inherited: a page must not be able to repaint a question.
 * An important rule of a shadow tree outranks whatever the page sets on its host.
 */
export const OVERLAY_STYLE = `
:host { all: initial !important; color-scheme: inherit !important; direction: ltr !important; }
* { box-sizing: border-box; }
.surface {
  --sheet: light-dark(#ffffff, #1f1f21); --raised: light-dark(#ffffff, #29292c);
  --fill-hover: light-dark(rgb(40 36 24 / 0.045), rgb(255 255 255 / 0.05));
  --fill-selected: light-dark(rgb(40 36 24 / 0.075), rgb(255 255 255 / 0.09));
  --scrim: light-dark(rgb(34 32 28 / 0.32), rgb(0 0 0 / 0.55));
  --line: light-dark(rgb(40 36 24 / 0.1), rgb(255 255 255 / 0.085));
  --line-strong: light-dark(rgb(40 36 24 / 0.19), rgb(255 255 255 / 0.17));
  --ink: light-dark(#1e1e1c, #ecebe8); --ink-2: light-dark(#484743, #c3c2be); --ink-3: light-dark(#65635e, #a9a8a4);
  --accent: light-dark(#3450b0, #9fb3f4); --accent-tint: light-dark(#eaeefa, #2a3047);
  --accent-fill: light-dark(#3450b0, #4c66c9); --accent-fill-hover: light-dark(#2b449a, #425bba); --on-fill: #ffffff;
  --warn: light-dark(#875600, #e3b562); --warn-tint: light-dark(#fbf3e0, #342c1d);
  --bad: light-dark(#b02f28, #f3968c); --bad-tint: light-dark(#fcecea, #3a2524);
  --edge: 0 0 0 1px light-dark(rgb(40 36 24 / 0.1), rgb(255 255 255 / 0.12));
  --shadow-control: var(--edge), 0 1px 2px light-dark(rgb(40 36 24 / 0.07), rgb(0 0 0 / 0.3));
  --shadow-float: var(--edge), 0 10px 30px light-dark(rgb(40 36 24 / 0.14), rgb(0 0 0 / 0.45));
  --shadow-dialog: var(--edge), 0 28px 70px light-dark(rgb(40 36 24 / 0.26), rgb(0 0 0 / 0.55));
  font: 13px/1.48 -apple-system, BlinkMacSystemFont, 'Inter', 'PingFang SC', 'Noto Sans CJK SC', system-ui, sans-serif;
  color: var(--ink); user-select: none; -webkit-user-select: none;
}
button, input { font: inherit; color: inherit; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }

dialog {
  width: 440px; max-width: calc(100vw - 32px); max-height: calc(100vh - 32px); padding: 24px;
  border: 0; border-radius: 14px; background: var(--raised); color: var(--ink);
  box-shadow: var(--shadow-dialog); overflow: auto;
}
dialog.panel { width: 620px; }
dialog::backdrop { background: var(--scrim); }
.heading { display: flex; gap: 14px; }
.icon {
  flex: none; width: 34px; height: 34px; border-radius: 50%; display: grid; place-items: center;
  font-size: 18px; font-weight: 600; color: var(--accent); background: var(--accent-tint);
}
.icon.warning { color: var(--warn); background: var(--warn-tint); }
.icon.error { color: var(--bad); background: var(--bad-tint); }
.words { min-width: 0; flex: 1; overflow-wrap: anywhere; white-space: pre-line; }
.title { margin: 0 0 2px; font-size: 12px; color: var(--ink-3); }
.message { margin: 0; font-size: 16px; font-weight: 600; line-height: 1.4; }
.detail { margin: 6px 0 0; color: var(--ink-2); user-select: text; -webkit-user-select: text; }
.check { display: flex; gap: 8px; align-items: center; margin-top: 14px; }
.check input { margin: 0; accent-color: var(--accent-fill); }
.buttons { display: flex; flex-flow: row-reverse wrap; gap: 8px; margin-top: 20px; }
.buttons .apart { margin-right: auto; }
.button {
  min-height: 30px; min-width: 88px; padding: 4px 12px; border: 0; border-radius: 7px;
  background: var(--raised); box-shadow: var(--shadow-control); font-weight: 500;
}
.button:hover { background: color-mix(in srgb, var(--ink) 6%, var(--raised)); }
.button.default { box-shadow: none; background: var(--accent-fill); color: var(--on-fill); }
.button.default:hover { background: var(--accent-fill-hover); }

.row { display: grid; grid-template-columns: auto 1fr; gap: 8px 10px; align-items: center; margin-top: 14px; }
.row label { color: var(--ink-3); text-align: right; }
.place { display: flex; gap: 6px; }
.text { width: 100%; height: 30px; padding: 0 9px; border: 1px solid var(--line-strong); border-radius: 7px; background: var(--sheet); user-select: text; -webkit-user-select: text; }
.text:focus-visible, .entry:focus-visible { outline-offset: -2px; }
.up { flex: none; width: 30px; min-width: 0; padding: 0; }
.list {
  height: 250px; margin: 12px 0 0; padding: 4px; overflow: auto; border: 1px solid var(--line); border-radius: 8px;
  background: var(--sheet);
}
.entry {
  display: flex; gap: 8px; width: 100%; padding: 4px 8px; border: 0; border-radius: 5px; background: none;
  text-align: left; overflow-wrap: anywhere;
}
.entry svg { flex: none; width: 16px; height: 16px; margin-top: 1px; color: var(--accent); }
.entry.file { color: var(--ink-3); }
.entry.file svg { color: var(--ink-3); }
.entry:hover { background: var(--fill-hover); }
.entry[aria-selected=true] { background: var(--accent-tint); }
.empty { margin: 0; padding: 16px; text-align: center; color: var(--ink-3); }
.problem { margin: 10px 0 0; color: var(--bad); }
.problem:empty { display: none; }

.opener {
  position: fixed; top: 9px; left: 8px; width: 30px; height: 28px; padding: 0; display: grid; place-items: center;
  border: 0; border-radius: 7px; background: none; color: var(--ink-3); z-index: 2147483647;
}
.opener:hover, .opener[aria-expanded=true] { background: var(--fill-selected); color: var(--ink); }
.opener svg { width: 16px; height: 16px; }
.popup {
  position: fixed; inset: auto; margin: 0; padding: 4px; border: 0; border-radius: 10px;
  background: var(--raised); color: var(--ink); box-shadow: var(--shadow-float); overflow: visible;
}
.bar { display: flex; gap: 2px; }
.bar > button, .item {
  padding: 4px 10px; border: 0; border-radius: 6px; background: none; white-space: nowrap;
}
.bar > button[aria-expanded=true] { background: var(--fill-selected); }
.menu { min-width: 230px; }
.bar + .menu { position: absolute; top: calc(100% + 5px); padding: 4px; border: 0; border-radius: 10px; background: var(--raised); box-shadow: var(--shadow-float); }
.item { display: flex; gap: 28px; justify-content: space-between; width: 100%; text-align: left; }
.item span { color: var(--ink-3); }
.bar > button:focus, .item:focus, .item:hover { outline: 0; background: var(--accent-fill); color: var(--on-fill); }
.item:focus span, .item:hover span { color: inherit; }
.menu hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--line); }
.menu hr + hr, .menu hr:first-child, .menu hr:last-child { display: none; }
@media (prefers-reduced-motion: no-preference) {
  dialog[open] { animation: appear 180ms cubic-bezier(0.2, 0, 0, 1); }
  @keyframes appear { from { opacity: 0; transform: scale(0.98); } }
}
`
