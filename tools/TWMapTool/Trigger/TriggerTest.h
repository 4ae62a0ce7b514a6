#pragma once

class CTWMapToolDoc;

/// Tells the user what triggers ask of a battle that it doesn't have or know. Names that belong to nothing on the map go.
void TestTriggers(CTWMapToolDoc& doc);
