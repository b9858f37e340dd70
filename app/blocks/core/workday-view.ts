// PLACEHOLDER
export function startWorkdayView(): void {}
