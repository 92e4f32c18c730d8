#pragma once

class MFC_SceneView;

// The scene view that the user works in. Right after a dialog that is none yet: then the document's first
// one. Null without a document.
MFC_SceneView* KV_findSceneView();
