#pragma once

// How many a battle has of what missions name by numbers from 0.
constexpr int BATTLE_PLAYERS = 2;
constexpr int BATTLE_TIME_MARKS = 15;
constexpr int BATTLE_AI_PATHS = 128;
