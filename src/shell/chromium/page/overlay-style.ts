/** The look of everything the overlay draws: plain, like the system's own, light or dark with the page. */
export const OVERLAY_STYLE = `
* { box-sizing: border-box; }
.surface {
  --ink: light-dark(#1d1d1f, #f4f4f5); --soft: light-dark(#63636a, #a9a9b2);
  --paper: light-dark(#ffffff, #2a2a2d); --line: light-dark(#d9d9de, #47474d);
  --field: light-dark(#ffffff, #1f1f21); --hover: light-dark(#ececf0, #3a3a3f);
  --accent: light-dark(#0a62d0, #2f7ce8); --warn: light-dark(#a85a00, #ffb14a); --bad: light-dark(#c4262e, #ff7b7b);
  font: 13px/1.45 system-ui, sans-serif; color: var(--ink); user-select: none; -webkit-user-select: none;
}
button, input { font: inherit; color: inherit; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }

dialog {
  width: 440px; max-width: calc(100vw - 32px); max-height: calc(100vh - 32px); padding: 20px;
  border: 1px solid var(--line); border-radius: 12px; background: var(--paper); color: var(--ink);
  box-shadow: 0 18px 50px rgb(0 0 0 / 0.35); overflow: auto;
}
dialog.panel { width: 620px; }
dialog::backdrop { background: rgb(0 0 0 / 0.3); }
.heading { display: flex; gap: 14px; }
.icon {
  flex: none; width: 34px; height: 34px; border-radius: 50%; display: grid; place-items: center;
  font-size: 20px; font-weight: 700; color: #ffffff; background: var(--accent);
}
.icon.warning { background: light-dark(#c77700, #b87400); }
.icon.error { background: #c4262e; }
.words { min-width: 0; flex: 1; overflow-wrap: anywhere; white-space: pre-line; }
.title { margin: 0 0 2px; font-size: 12px; color: var(--soft); }
.message { margin: 0; font-size: 15px; font-weight: 600; line-height: 1.4; }
.detail { margin: 6px 0 0; color: var(--soft); user-select: text; -webkit-user-select: text; }
.check { display: flex; gap: 8px; align-items: center; margin-top: 14px; }
.check input { margin: 0; accent-color: var(--accent); }
.buttons { display: flex; flex-flow: row-reverse wrap; gap: 8px; margin-top: 20px; }
.buttons .apart { margin-right: auto; }
.button {
  min-height: 30px; min-width: 76px; padding: 4px 14px; border: 1px solid var(--line); border-radius: 7px;
  background: var(--field);
}
.button:hover { background: var(--hover); }
.button.default { border-color: transparent; background: var(--accent); color: #ffffff; }
.button.default:hover { filter: brightness(1.08); }

.row { display: grid; grid-template-columns: auto 1fr; gap: 8px 10px; align-items: center; margin-top: 14px; }
.row label { color: var(--soft); text-align: right; }
.place { display: flex; gap: 6px; }
.text { width: 100%; height: 30px; padding: 0 9px; border: 1px solid var(--line); border-radius: 7px; background: var(--field); user-select: text; -webkit-user-select: text; }
.up { flex: none; width: 30px; min-width: 0; padding: 0; }
.list {
  height: 250px; margin: 12px 0 0; padding: 4px; overflow: auto; border: 1px solid var(--line); border-radius: 8px;
  background: var(--field);
}
.entry {
  display: flex; gap: 8px; width: 100%; padding: 4px 8px; border: 0; border-radius: 5px; background: none;
  text-align: left; overflow-wrap: anywhere;
}
.entry svg { flex: none; width: 16px; height: 16px; margin-top: 1px; color: var(--accent); }
.entry.file { color: var(--soft); }
.entry.file svg { color: var(--soft); }
.entry:hover { background: var(--hover); }
.entry[aria-selected=true] { background: var(--accent); color: #ffffff; }
.entry[aria-selected=true] svg { color: #ffffff; }
.empty { margin: 0; padding: 16px; text-align: center; color: var(--soft); }
.problem { margin: 10px 0 0; color: var(--bad); }
.problem:empty { display: none; }

.opener {
  position: fixed; top: 6px; left: 8px; width: 30px; height: 28px; padding: 0; display: grid; place-items: center;
  border: 0; border-radius: 7px; background: none; color: var(--soft); z-index: 2147483647;
}
.opener:hover, .opener[aria-expanded=true] { background: var(--hover); color: var(--ink); }
.opener svg { width: 16px; height: 16px; }
.popup {
  position: fixed; inset: auto; margin: 0; padding: 4px; border: 1px solid var(--line); border-radius: 9px;
  background: var(--paper); color: var(--ink); box-shadow: 0 8px 28px rgb(0 0 0 / 0.28); overflow: visible;
}
.bar { display: flex; gap: 2px; }
.bar > button, .item {
  padding: 4px 10px; border: 0; border-radius: 5px; background: none; white-space: nowrap;
}
.bar > button[aria-expanded=true] { background: var(--hover); }
.menu { min-width: 230px; }
.bar + .menu { position: absolute; top: calc(100% + 5px); padding: 4px; border: 1px solid var(--line); border-radius: 9px; background: var(--paper); box-shadow: 0 8px 28px rgb(0 0 0 / 0.28); }
.item { display: flex; gap: 28px; justify-content: space-between; width: 100%; text-align: left; }
.item span { color: var(--soft); }
.bar > button:focus, .item:focus, .item:hover { outline: 0; background: var(--accent); color: #ffffff; }
.item:focus span, .item:hover span { color: inherit; }
.menu hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--line); }
.menu hr + hr, .menu hr:first-child, .menu hr:last-child { display: none; }
@media (prefers-reduced-motion: no-preference) {
  dialog[open] { animation: appear 0.12s ease-out; }
  @keyframes appear { from { opacity: 0; transform: scale(0.98); } }
}
`
