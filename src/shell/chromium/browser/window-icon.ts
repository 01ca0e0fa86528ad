/** The window's icon: two rings and what they share, on a tile that shows on a light and on a dark desktop. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-10 -25 108 108">
<rect x="-10" y="-25" width="108" height="108" rx="24" fill="#3450b0"/>
<g fill="none" stroke="#fff" stroke-width="7"><circle cx="29" cy="29" r="28"/><circle cx="59" cy="29" r="28"/></g>
<path d="M44 5.36a28 28 0 0 1 0 47.28a28 28 0 0 1 0-47.28z" fill="#9fb3f4" stroke="#fff" stroke-width="7" stroke-linejoin="round"/>
</svg>`

export const WINDOW_ICON = `data:image/svg+xml,${encodeURIComponent(DRAWING)}`
