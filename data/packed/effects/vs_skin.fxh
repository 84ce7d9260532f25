// Included in a vertex shader: declares a skinned vertex, and leaves its world position in r0 and its normal in r1.
// Spoils r2 to r7. The bones are c28 to c75, three registers each.

dcl_position v0
dcl_blendweight v1
dcl_blendindices v2
dcl_normal v3
dcl_texcoord0 v4

// The indices arrive as a colour: divided by 255, and with the first and the third exchanged.
mul     r2, v2.zyxw, c15.x

mov     r3.xyz, v1
dp3     r3.w, v1, c6.y
sub     r3.w, c6.y, r3.w

// The four bones, weighted, add up to one matrix in r5 to r7.
mov     a0.x, r2.x
mul     r5, c[a0.x + 28], r3.x
mul     r6, c[a0.x + 29], r3.x
mul     r7, c[a0.x + 30], r3.x
mov     a0.x, r2.y
mad     r5, c[a0.x + 28], r3.y, r5
mad     r6, c[a0.x + 29], r3.y, r6
mad     r7, c[a0.x + 30], r3.y, r7
mov     a0.x, r2.z
mad     r5, c[a0.x + 28], r3.z, r5
mad     r6, c[a0.x + 29], r3.z, r6
mad     r7, c[a0.x + 30], r3.z, r7
mov     a0.x, r2.w
mad     r5, c[a0.x + 28], r3.w, r5
mad     r6, c[a0.x + 29], r3.w, r6
mad     r7, c[a0.x + 30], r3.w, r7

dp4     r0.x, v0, r5
dp4     r0.y, v0, r6
dp4     r0.z, v0, r7
mov     r0.w, c6.y
dp3     r1.x, v3, r5
dp3     r1.y, v3, r6
dp3     r1.z, v3, r7
