// Animation sets by file name; failures go to the console.
#include <memory>
#include <vector>

#include "printtotext.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twmemorystream.h"
#include "winsystem.h"

namespace {

/// Writes beside the old file and then takes its place.
template <class Write>
int SaveTo(const char* szPath, Write write)
{
    if (TwSaveStream(szPath, [&](CTwDataStream& stream) { return write(&stream); }))
        return 1;
    TwConsolePrint("%s File Create Failed", szPath);
    return 0;
}

}

int CTwAni::LoadFile(const char* szPath, bool bRoot)
{
    const CTwFileData file(szPath);
    if (!file)
        return 0;
    // The stream is declared after the file and so is destroyed before the bytes it reads.
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    return Load(&stream, bRoot);
}

int CTwAni::Save(const char* szPath)
{
    return SaveTo(szPath, [this](CTwDataStream* pStream) { return Save(pStream); });
}

int CTwAni::MergeFiles(const char* const* szFiles, int nCount, const char* szOut)
{
    // At least one file is needed, because sets[0] supplies the bone count below.
    if (nCount < 1 || nCount > MAX_MERGED)
        return 0;
    // This list owns the sets until the function returns; the next one only lends their pointers
    // to WriteBones.
    std::vector<std::unique_ptr<CTwAni>> sets;
    std::vector<const CTwAni*> list;
    std::vector<int> totalFrames;
    for (int i = 0; i < nCount; ++i) {
        CTwAni* pSet = sets.emplace_back(std::make_unique<CTwAni>()).get();
        if (!pSet->LoadFile(szFiles[i], true))
            return 0;
        // The first set is the measure for the others and passes by being compared with itself.
        if (pSet->GetBoneCount() != sets[0]->GetBoneCount()) {
            MessageBoxA(nullptr, PrintToText("본 갯수 오류 입니다 %s", szFiles[i]).c_str(), "엔진 메세지 박스", MB_OK);
            return 0;
        }
        list.push_back(pSet);
        // Animations are numbered on in file order: after a file with three, the next file's first
        // animation has index 3.
        totalFrames.insert(totalFrames.end(), pSet->m_TotalFrames.begin(), pSet->m_TotalFrames.end());
    }
    // The total is known only after all files are loaded. Testing it here, before SaveTo, leaves
    // an existing output file alone.
    if (totalFrames.size() > MAX_MERGED)
        return 0;
    return SaveTo(szOut, [&](CTwDataStream* pStream) {
        return WriteHeader(pStream, totalFrames, sets[0]->GetBoneCount()) && WriteBones(pStream, list);
    });
}
