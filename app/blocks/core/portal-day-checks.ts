// PLACEHOLDER
export function startPortalDayChecks(): void {}
