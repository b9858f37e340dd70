/** A failure that no repeat can mend, such as a damaged attachment: a person has to look at the write. */
export function manualReviewError(message: string): Error {
  return Object.assign(new Error(message), { manualReview: true });
}

export function needsManualReview(error: unknown): error is Error {
  return error instanceof Error && "manualReview" in error && error.manualReview === true;
}
