export class AppReviewService {}
