// Included in a vertex shader: projects the world position r0, and fogs it as the device fogs rigid models.
// Spoils r2.

m4x4    oPos, r0, c0

// Linear fog goes by the distance.
sub     r2, r0, c4
dp3     r2.x, r2, r2
rsq     r2.x, r2.x
rcp     r2.x, r2.x
sub     r2.x, r2.x, c5.x
mad     r2.x, -r2.x, c5.y, c6.y

// Exponential fog goes by the depth.
dp4     r2.w, r0, c3
max     r2.w, r2.w, c6.x
mul     r2.w, r2.w, c5.w
mul     r2.w, r2.w, c6.z
expp    r2.z, r2.w

slt     r2.w, c6.x, c5.w
sub     r2.z, r2.z, r2.x
mad     oFog, r2.z, r2.w, r2.x
