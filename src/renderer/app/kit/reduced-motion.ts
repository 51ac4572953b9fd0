/** For motion that scripts drive; style sheets ask the media query themselves. */
export const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches
