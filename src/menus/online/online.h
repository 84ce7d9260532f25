// menus/online/online.h
//
// The pages of the online service, on the screen "VH_MULTI_PLAYER". They come from the service's servers; the game puts
// a frame round them ("mp.mnu"), connects, remembers the login, and begins the games that the pages hand over. What a
// service has to send is told in docs/online.md.
#pragma once

#include "menus/menu.h"

struct ServerPlayerStats;

inline constexpr char kOnlineScreen[] = "VH_MULTI_PLAYER";
extern const MenuPage kOnlinePage;

// Says that the game connects, and opens the service's first page when it has.
void online_OpenStartPage();

// The service wants its players to connect anew.
void menu_LeaveOnlineService();

// Each tick of the main menu.
void online_Tick();

// The player gives the service up, or it did not work.
void online_StopConnecting();

// The active character's name and kills, where a page shows them.
void menu_CharacterInfo();

// Whether the file of cookies may hold his login.
void online_RememberLogin(bool remembers);

// Adds what he has done in a game to the character's values, of which the service has told us some.
void online_CountDeeds(const ServerPlayerStats& told);

// What the browser tells of these pages

// "[NK=...]": the player joins a game. "[HOSTKEY=...]": he hosts the one that the host's page describes.
void online_OnJoinTitle(std::string_view title);

// He has chosen a server of the list; the page that opens joins it.
void online_OnServerChosen(std::string_view id);

// The host's page: the service is to list the game. Its page answers with the key.
void online_AskToHost();

// A page has lists of the games on the local network, too.
void online_OnLanSearch();
void online_OnLanJoin(std::string_view session_id);

// A window of these pages was built.
void online_OnWindow(std::string_view name);
