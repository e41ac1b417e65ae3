/** Asks the cloud service for places and routes. */
export class NavigationApiService {}
