/** The server refuses a shorter one wherever a change needs a reason. */
export const SHORTEST_REASON = 3;

/** Of a row's pieces that are parted into rows of their own. */
export const SHORTEST_SPLIT_REASON = 5;
