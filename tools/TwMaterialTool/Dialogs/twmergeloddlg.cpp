/*
 * Gives CTwMergeDlg the mesh texts, CTwSubMesh::MergeLODFiles and the bridge's LOD list. MESHES is
 * static because the base class keeps a reference to it.
 */
#include "twmergeloddlg.h"
#include "twmtbridge.h"
#include "twsubmesh.h"

static constexpr MergeKind MESHES = {
    IDD_MERGE_LOD,
    ".tm",
    "Tarnwell Mesh Files (*.tm)|*.tm||",
    "Tarnwell Mesh Files (*.tm)|*.tm||",
    "_youcandeleteit_materialtoolgarbagefile.tm",
    "합쳐진 LOD 로드에 문제가 발생 하였습니다.",
    CTwSubMesh::MergeLODFiles,
};

CTwMergeLODDlg::CTwMergeLODDlg(CWnd* pParent) : CTwMergeDlg(MESHES, CTwMTBridge::GetInstance()->GetLodMergeList(), pParent) {}
