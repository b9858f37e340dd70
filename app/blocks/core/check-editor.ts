// PLACEHOLDER
export function startCheckEditor(): void {}
