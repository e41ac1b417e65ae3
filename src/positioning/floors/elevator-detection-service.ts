export class ElevatorDetectionService {}
