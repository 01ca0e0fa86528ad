/** A choice among a few values, all in view. */
import './segments.css'

type SegmentsProps<Value extends string> = {
  /** The spoken name of the whole choice. */
  readonly label: string
  readonly values: readonly Value[]
  readonly labels: readonly string[]
  readonly selected: Value
  /** Also called for the value that is selected already. */
  readonly onSelect: (value: Value) => void
  readonly disabled?: boolean
  /** Disables every value but the selected one. */
  readonly locked?: boolean
}

export function Segments<Value extends string>({
  label,
  values,
  labels,
  selected,
  onSelect,
  disabled = false,
  locked = false,
}: SegmentsProps<Value>) {
  return (
    <fieldset className="segments" aria-label={label}>
      {values.map((value, index) => (
        <button
          key={value}
          type="button"
          className={value === selected ? 'is-active' : undefined}
          aria-pressed={value === selected}
          disabled={disabled || (locked && value !== selected)}
          onClick={() => onSelect(value)}
        >
          {labels[index]}
        </button>
      ))}
    </fieldset>
  )
}
