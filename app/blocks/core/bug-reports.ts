// PLACEHOLDER
export function startBugReports(): void {}
