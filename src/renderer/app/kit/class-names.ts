/** A component's properties with a plain class name in place of the function that Base UI also takes. */
export type WithClassName<Props> = Omit<Props, 'className'> & { className?: string }

export function classNames(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}
