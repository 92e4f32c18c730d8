#pragma once

class CDC;
class KV_Polygon;

// Draws a polygon's number and its outline, with a mark at every corner, into a context that is measured in
// tenths of a millimetre from then on. The outline lies around the context's origin and reaches nine tenths
// of its larger extent in every direction: to see all of it, move and shrink the painter under the context.
void drawDebugPolygon(const KV_Polygon* polygon, CDC* dc);
