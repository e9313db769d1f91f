/** The native shells open links of these two schemes: `vantupos://oauth?oauth_ticket=…`. */
export const appIdentifier = 'com.vantu.pos'
export const shortAppScheme = 'vantupos'
