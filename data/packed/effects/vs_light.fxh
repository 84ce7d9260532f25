// Included in a vertex shader: sky, ground and sun light for the world normal r1, as r3. Spoils r2.

dp3     r1.w, r1, r1
rsq     r1.w, r1.w
mul     r1.xyz, r1, r1.w

mov     r3, c9
sub     r2, c10, r3
mad     r3, r2, r1.y, r3

dp3     r2.x, r1, c7
max     r2.x, r2.x, c6.x
mad     r3, r2.x, c8, r3
mov     r3.w, c5.z
