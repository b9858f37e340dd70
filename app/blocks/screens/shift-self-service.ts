// PLACEHOLDER
export function startShiftSelfService(): void {}
