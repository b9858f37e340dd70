// PLACEHOLDER
export function startInventoryEmployeeConfig(): void {}
