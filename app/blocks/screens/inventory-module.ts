// PLACEHOLDER
export function startInventoryModule(): void {}
