export const FoodOrderBar = (_props: { dense: boolean }) => null
