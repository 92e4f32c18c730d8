#pragma once

#include <vector>

class KV_Document;
class KV_Polygon;

// Numbers the polygons of a document, as exits refer to each other in files.
class KV_PolygonValidator {
public:
    static KV_PolygonValidator* instance();

    // Gives every polygon of every mesh its number, in tree order; `out` may be null.
    void enumeratePolygons(const KV_Document* document, std::vector<KV_Polygon*>* out);
    // Checks that stored exits point at each other and makes them solid where they do not.
    void validateExitDestinations(const KV_Document* document);
};
