// Included by the effects for skinned models: the bones of a batch, and how assembler gets them.

float4x3 SkinWorldMatrixArray[16];  // model to world

// Three registers to a bone, and a little more so that no index is rounded down too far; then the lights' numbers.
#define SKIN_CONSTANTS \
    VertexShaderConstant[15] = {765.3, 0, 1, 2}; \
    VertexShaderConstant[28] = <SkinWorldMatrixArray>
