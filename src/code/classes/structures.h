// code/classes/structures.h
//
// Buildings, cranes and trees that come down when their hit points are gone. The host decides it and tells the clients
// (ThinkEvent::kDestroyed); every machine then plays the collapse.
#pragma once

#include "code/classtables.h"

// "bldg": takes all that stands in it along.
void bldg_Think(DCB& building, ThinkEvent event, const ObjectHit& hit);

// "bld2": blows up, and settles in a cloud along its outline.
void bld2_Think(DCB& building, ThinkEvent event, const ObjectHit& hit);

// "cran": the same for the two halves of a crane, the models "scrane" and "scrane2" at one spot. When the first goes,
// the second falls by cran_FallStep, and is destroyed where it lands.
void cran_Think(DCB& crane, ThinkEvent event, const ObjectHit& hit);
void cran_FallStep(DCB& top);

// "tree": bursts into leaves and splinters, which tree_DebrisRow throws for one part of its model.
void tree_Think(DCB& tree, ThinkEvent event, const ObjectHit& hit);
void tree_Collapse(DCB& tree);
void tree_DebrisRow(int part, DCB& tree);

// For a structure that a saved game or the host tells to be destroyed, or to lack parts: it is what its fall has left,
// and nobody sees it fall again. False for other objects, and nothing changes.
bool worldobj_LieAsRuin(DCB& object);

// The shadows of things that stand still are painted into the ground's tiles: has those about it painted again.
// Nothing happens for an object whose shadow goes with it.
void worldobj_RepaintGround(const DCB& object);
