/** The month that the open book shows, or nothing. Its form also opens from the «+» of every page, which knows no months. */
export const onScreen = { month: () => "" };
