// PLACEHOLDER
export function startPwa(): void {}
