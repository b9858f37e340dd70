// PLACEHOLDER
export function startCommandPalette(): void {}
