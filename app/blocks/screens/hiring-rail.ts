// PLACEHOLDER
export function startHiringRail(): void {}
