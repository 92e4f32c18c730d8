#include "runtime/zonert/LevelStringPool.h"

#include "bedrock/MemoryFile.h"

#include <cstring>

static std::shared_ptr<const std::string> pool;
static unsigned readPosition;

void X_LevelStringPool::construct(R_MemoryFile& file) {
    pool = std::make_shared<std::string>();
    readPosition = 0;
    std::string bytes(file.readCount(), '\0');
    file.read(bytes.data(), unsigned(bytes.size()));
    pool = std::make_shared<std::string>(std::move(bytes));
}

void X_LevelStringPool::destruct() { pool.reset(); }
bool X_LevelStringPool::isConstructed() { return pool != nullptr; }
std::shared_ptr<const std::string> X_LevelStringPool::share() { return pool; }
void X_LevelStringPool::use(std::shared_ptr<const std::string> texts) { pool = std::move(texts); }

// The string ends with a zero of its own, so even a text that is cut off ends.
const char* X_LevelStringPool::getString(int offset) {
    return pool && offset >= 0 && unsigned(offset) < pool->size() ? pool->c_str() + offset : "";
}

void X_LevelStringPool::setReadID(int offset) { readPosition = unsigned(offset); }

const char* X_LevelStringPool::readString() {
    const char* const text = getString(int(readPosition));
    readPosition += unsigned(std::strlen(text)) + 1;
    return text;
}

int X_LevelStringPool::readShort() {
    const unsigned at = readPosition;
    readPosition += 2;
    if (!pool || pool->size() < 2 || at > pool->size() - 2) return 0;
    unsigned short value;
    std::memcpy(&value, pool->data() + at, sizeof value);
    return value;
}
