// PLACEHOLDER
export function startHiringEquipmentConfig(): void {}
