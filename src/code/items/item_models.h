// code/items/item_models.h
#pragma once

// Loads the models of an item type, so that objects of it can be created in this mission.
void dcb_EnableItemType(int item_index);
