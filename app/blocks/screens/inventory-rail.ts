// PLACEHOLDER
export function startInventoryRail(): void {}
