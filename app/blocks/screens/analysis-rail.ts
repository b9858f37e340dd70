// PLACEHOLDER
export function startAnalysisRail(): void {}
