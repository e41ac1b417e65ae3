export class FloorCalculationService {}
