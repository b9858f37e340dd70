// PLACEHOLDER
export function startDomStartup(): void {}
