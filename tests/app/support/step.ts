/** A named part of a test that tells one story. A failure says in which part it happened. */
export async function step(name: string, act: () => Promise<void>): Promise<void> {
  try {
    await act()
  } catch (error) {
    if (error instanceof Error) error.message = `While it ${name}: ${error.message}`
    throw error
  }
}
