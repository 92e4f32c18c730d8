#pragma once

class KV_LevelEntity;

// A call on every entity of a subtree or a selection; lambdas go through KV_LevelEntity::visitTree.
class KV_ForEach {
public:
    virtual ~KV_ForEach() = default;
    virtual void operator()(KV_LevelEntity* entity) = 0;
};

class KV_ForEachConst {
public:
    virtual ~KV_ForEachConst() = default;
    virtual void operator()(const KV_LevelEntity* entity) = 0;
};
