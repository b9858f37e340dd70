// PLACEHOLDER
export function startAppearance(): void {}
