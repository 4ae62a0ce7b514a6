#pragma once
#include "file.h"
#include "twdatastream.h"

/// Lets the engine's readers and writers work on a document's file, from its present position on.
class CFileDataStream : public CTwDataStream
{
public:
    explicit CFileDataStream(CFile* pFile) : m_pFile(pFile) {}

    DWORD Seek(int nOffset, int nOrigin) override { return DWORD(m_pFile->Seek(nOffset, nOrigin)); }
    DWORD Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial = false) override;
    DWORD Write(const void* pData, DWORD nBytes, int nElementSize) override;
    bool IsEOF() override { return Tell() >= GetSize(); }
    DWORD Tell() override { return DWORD(m_pFile->GetPosition()); }
    DWORD GetSize() override { return DWORD(m_pFile->GetLength()); }
    bool IsValid() override { return true; }

private:
    CFile* m_pFile;
};
