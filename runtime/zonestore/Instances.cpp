// Every operation of every container, for callers outside: the library's own code uses only some.

#include "runtime/zonestore/DynamicMeshAnimation.h"
#include "runtime/zonestore/MaterialContainer.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/ObjectContainers.h"
#include "runtime/zonestore/RoomContainer.h"

// Instantiates the members for an element with an int as its key. The base class needs a line of
// its own, since explicitly instantiating a derived class doesn't do so for its base.
#define X_INDEXED(Element)                                                                                   \
    template class X_LevelDBObjectContainerBase<int, Element, std::less<int>>;                               \
    template class X_LevelDBIndexedObjectContainer<Element>;
// The same for elements keyed by name, which r_stril compares.
#define X_NAMED(Element)                                                                                     \
    template class X_LevelDBObjectContainerBase<R_String, Element, r_stril>;                                 \
    template class X_LevelDBNamedObjectContainer<Element>;

// An element type has to be complete here, hence the includes. A new kind of element needs a line
// with the macro that fits its key.
X_INDEXED(X_LevelDBLightmap)
X_INDEXED(X_LevelDBMeshPolygon)
X_INDEXED(X_LevelDBRoom)
X_INDEXED(X_LevelDBStaticMesh)
X_INDEXED(X_LevelDBStaticPointLight)
X_NAMED(X_LevelDBCharacter)
X_NAMED(X_LevelDBDynamicMesh)
X_NAMED(X_LevelDBDynamicMeshAnimation)
X_NAMED(X_LevelDBExit)
X_NAMED(X_LevelDBFSM)
X_NAMED(X_LevelDBLevelItem)
X_NAMED(X_LevelDBMaterial)
X_NAMED(X_LevelDBMaterialCategory)
X_NAMED(X_LevelDBStartpoint)
X_NAMED(X_LevelDBStaticLight)
X_NAMED(X_LevelDBTextureImage)
X_NAMED(X_LevelDBTrigger)
