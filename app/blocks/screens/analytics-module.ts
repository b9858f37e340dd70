// PLACEHOLDER
export function startAnalyticsModule(): void {}
