// code/object_draw.h
//
// How the world's objects are drawn.
#pragma once

// Start-up builds the two orientation matrices that never change.
void objdraw_InitFixedMatrixA();
void objdraw_InitFixedMatrixB();
