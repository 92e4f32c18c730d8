#pragma once

#include <cstdlib>
#include <iterator>
#include <random>

namespace testkit {

// For tests of random edits. RANDOM_COMMANDS lets them run longer, and RANDOM_SEED from another
// beginning.
class Random {
public:
    static int commands(int usual) { return setting("RANDOM_COMMANDS", usual); }
    int upTo(int count) { return static_cast<int>(m_numbers() % static_cast<unsigned>(count)); }
    template <class Items> auto& anyOf(Items& items) {
        return items[static_cast<std::size_t>(upTo(static_cast<int>(std::size(items))))];
    }

private:
    static int setting(const char* name, int usual) {
        const char* const text = std::getenv(name);
        return text ? std::atoi(text) : usual;
    }

    std::mt19937 m_numbers{static_cast<unsigned>(setting("RANDOM_SEED", 1))};
};

} // namespace testkit
