// PLACEHOLDER
export function startLayoutEditor(): void {}
