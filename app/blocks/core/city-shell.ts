// PLACEHOLDER
export function startCityShell(): void {}
