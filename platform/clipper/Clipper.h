#pragma once

// Polygons of any shape, with holes, combined with each other. The structures own their arrays, which come
// from malloc; gpc_free_polygon releases them.

struct gpc_vertex {
    double x, y;
};

struct gpc_vertex_list {
    int num_vertices;
    gpc_vertex* vertex;
};

struct gpc_polygon {
    int num_contours;
    int* hole; // one flag a contour
    gpc_vertex_list* contour;
};

enum gpc_op { GPC_DIFF, GPC_INT, GPC_XOR, GPC_UNION };

// Appends a copy of a contour.
void gpc_add_contour(gpc_polygon* polygon, const gpc_vertex_list* contour, int hole);
// The result is made anew; neither input changes. Throws std::runtime_error when the two cannot be combined.
void gpc_polygon_clip(gpc_op operation, const gpc_polygon* subject, const gpc_polygon* clip,
                      gpc_polygon* result);
void gpc_free_polygon(gpc_polygon* polygon); // leaves it empty
