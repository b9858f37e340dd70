// PLACEHOLDER
export function startHiringNavigation(): void {}
