/** Reads null while the element is not on the page. */
export interface ElementRef {
  readonly current: HTMLElement | null
}
