// code/items/item_keywords.h
//
// The keywords that may stand between "begin" and "end" in "items.def".
#pragma once

struct ItemDefS;
struct ParseTokens;

// Reads one line into the item. What is wrong with it is reported, and the rest of it is used.
void item_ReadKeyword(ItemDefS& item, const ParseTokens& line);
