// PLACEHOLDER
export function startShiftPlanningAdmin(): void {}
