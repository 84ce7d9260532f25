// code/items/item_models.h
//
// An item's models are loaded when a mission first needs an object of it.
#pragma once

struct ItemDefS;

// Loads the models of an item type and finds its seats, unless it has its model already. What is missing is reported
// and stays null.
void dcb_EnableItemType(int item_index);

// What soldiers wear besides their weapon. An item that "items.def" lacks has no model.
enum class StandardItem { kParachute, kGoggles, kBinoculars };

// When a mission starts.
void dcb_EnableStandardItems();

// Null before that.
const ItemDefS* dcb_StandardItem(StandardItem which);
