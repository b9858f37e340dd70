// PLACEHOLDER
export function startDirectorFinance(): void {}
