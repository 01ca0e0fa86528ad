/** The number under which the user can refer to a proposal, a risk or a step. The seats are told the same numbers. */
export function ItemNumber({ n }: { readonly n: number }) {
  return <span className="item-number">{n}</span>
}
