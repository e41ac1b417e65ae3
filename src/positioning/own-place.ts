/** What the place where the user stands is called as the end of a way. */
export const ownPlace = "我的位置";
