export class BuildingDataService {}
