// PLACEHOLDER
export function startAcademy(): void {}
