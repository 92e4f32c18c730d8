#include "bedrock/Random.h"

static thread_local std::uint32_t state = 1;

int R_rand() {
    state = state * 214013 + 2531011;
    return state >> 16 & R_RAND_MAX;
}

void R_srand(std::uint32_t seed) { state = seed; }
