// PLACEHOLDER
export function startHomeModule(): void {}
