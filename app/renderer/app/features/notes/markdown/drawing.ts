/** Neither where what was typed is merely too much. */
export interface Drawing {
  markup?: string;
  /** What is wrong with the text. */
  error?: string;
}

export function drawing(draw: () => string): Drawing {
  try {
    return { markup: draw() };
  } catch (error) {
    return error instanceof RangeError ? {} : { error: (error as Error).message };
  }
}
