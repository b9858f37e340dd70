// PLACEHOLDER
export function startWorkdayChecks(): void {}
