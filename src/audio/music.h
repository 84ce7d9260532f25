// audio/music.h
//
// The streamed music.
#pragma once

// Keeps the stream fed. Call once a frame.
void music_Update();

void music_Close();
