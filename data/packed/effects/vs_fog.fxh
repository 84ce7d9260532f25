// Included in a vertex shader: projects the world position r0, and fogs it by its distance. Spoils r2.

m4x4    oPos, r0, c0

sub     r2, r0, c4
dp3     r2.x, r2, r2
rsq     r2.x, r2.x
rcp     r2.x, r2.x
sub     r2.x, r2.x, c5.x
mad     oFog, -r2.x, c5.y, c6.y
