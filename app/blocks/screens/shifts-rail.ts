// PLACEHOLDER
export function startShiftsRail(): void {}
