import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#renderer/app/kit/select.tsx'

interface OptionSelectProps<Value> {
  label: string
  value: Value
  options: readonly Value[]
  optionLabel: (value: Value) => string
  onChange: (value: Value) => void
  className?: string
}

export function OptionSelect<Value extends string | number>(props: OptionSelectProps<Value>) {
  const { value, optionLabel } = props
  return (
    <Select value={value} onValueChange={props.onChange}>
      <SelectTrigger className={props.className} aria-label={props.label}>
        <SelectValue>{optionLabel(value)}</SelectValue>
      </SelectTrigger>
      <SelectContent align="end">
        {props.options.map((option) => (
          <SelectItem key={option} value={option}>
            {optionLabel(option)}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
