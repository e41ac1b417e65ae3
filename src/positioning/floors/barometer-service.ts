export class BarometerService {}
