#pragma once

#include "mtxlib.h"
#include "wintypes.h"

#include <functional>

/// The ground's cell (GROUND_CELL) at a place.
using QM_GET_CELL = std::function<BYTE(float x, float z)>;

/// Where a step over the ground's cells ends: beside a wall it goes along it, or stops.
vector2 WalkOverCells(const QM_GET_CELL& getCell, bool bHero, const vector2& from, const vector2& step);

/// Where the straight way to a place meets a wall, or the place itself. Who starts in a wall comes out of it first.
vector2 GetLastOpenPlace(const QM_GET_CELL& getCell, const vector2& from, const vector2& to);

// Whether one comes from one place to another over the ground's cells
bool IsWayFree(const QM_GET_CELL& getCell, const vector2& from, const vector2& to);     // straight ahead
bool HasShortWay(const QM_GET_CELL& getCell, const vector2& from, const vector2& to);   // or a little way round

/// To where a little way round to a place leads first. Where it starts: there is none.
vector2 GetNextPlace(const QM_GET_CELL& getCell, const vector2& from, const vector2& to);
