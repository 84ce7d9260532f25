// Included in a vertex shader: adds one point light to r3, as bright as the device lights make it on rigid models.
// r1 is the unit normal, r2 the way to the light, r4 its colour, r5 its attenuation, r6.x its number.

dp3     r2.w, r2, r2
mad     r5.w, r2.w, r5.z, r5.x
max     r5.w, r5.w, c6.y
rcp     r5.w, r5.w

max     r2.w, r2.w, c26.y
rsq     r2.w, r2.w
dp3     r2.x, r2, r1
mul     r2.x, r2.x, r2.w
max     r2.x, r2.x, c6.x

slt     r6.x, r6.x, c25.x
mul     r2.x, r2.x, r6.x
mul     r2.x, r2.x, r5.w
mul     r2.x, r2.x, c26.x
mad     r3.xyz, r4, r2.x, r3
