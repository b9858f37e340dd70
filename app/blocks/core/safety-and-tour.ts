// PLACEHOLDER
export function startSafetyAndTour(): void {}
