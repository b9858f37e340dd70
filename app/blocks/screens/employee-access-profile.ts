// PLACEHOLDER
export function startEmployeeAccessProfile(): void {}
