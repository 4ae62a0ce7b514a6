#pragma once
#include "object.h"
#include "winfile.h"
#include <vector>

using CString = std::string;

/// Why a file could not be opened, read or written.
class CFileException
{
public:
    explicit CFileException(DWORD nError = 0, CString strFile = "") : m_nError(nError), m_strFile(std::move(strFile)) {}
    /// File name and reason, as a message box shows them.
    CString GetErrorMessage() const;

    DWORD m_nError;
    CString m_strFile;
};

/// A file of bytes. Failures of Open are answered, all others are thrown as CFileException.
class CFile : public CObject
{
public:
    enum OpenFlags : UINT
    {
        modeRead = 0,
        modeWrite = 1,
        modeReadWrite = 2,
        modeCreate = 0x1000,
        modeNoTruncate = 0x2000,
        shareDenyWrite = 0x20,
        shareDenyNone = 0x40,
        typeText = 0x4000,
        typeBinary = 0x8000
    };
    enum SeekFrom
    {
        begin,
        current,
        end
    };

    CFile() = default;
    CFile(const char* szPath, UINT nFlags);   // throws CFileException
    CFile(const CFile&) = delete;
    CFile& operator=(const CFile&) = delete;
    ~CFile() override;

    virtual bool Open(const char* szPath, UINT nFlags, CFileException* pError = nullptr);
    virtual void Close();
    /// Bytes read; fewer than asked for only at the end of the file.
    virtual UINT Read(void* pBuffer, UINT nBytes);
    virtual void Write(const void* pBuffer, UINT nBytes);
    virtual LONGLONG Seek(LONGLONG nOffset, int nFrom);
    virtual LONGLONG GetPosition() const;
    virtual LONGLONG GetLength() const;
    virtual void SetLength(LONGLONG nLength);

    const CString& GetFilePath() const { return m_strPath; }
    void SetFilePath(const char* szPath) { m_strPath = szPath; }
    CString GetFileName() const;

private:
    [[noreturn]] void Throw() const;

    HANDLE m_hFile = INVALID_HANDLE_VALUE;
    CString m_strPath;
};

/// A file in memory that grows as it is written.
class CMemFile : public CFile
{
public:
    CMemFile() = default;
    CMemFile(const void* pData, size_t nBytes);

    bool Open(const char* szPath, UINT nFlags, CFileException* pError = nullptr) override;
    void Close() override {}
    UINT Read(void* pBuffer, UINT nBytes) override;
    void Write(const void* pBuffer, UINT nBytes) override;
    LONGLONG Seek(LONGLONG nOffset, int nFrom) override;
    LONGLONG GetPosition() const override { return LONGLONG(m_nPosition); }
    LONGLONG GetLength() const override { return LONGLONG(m_Data.size()); }
    void SetLength(LONGLONG nLength) override;
    const std::vector<BYTE>& GetData() const { return m_Data; }

private:
    std::vector<BYTE> m_Data;
    size_t m_nPosition = 0;
};

/// What a document reads from or writes to. It never reads ahead, so its file may be used directly at any moment.
class CArchive
{
public:
    enum Mode : UINT
    {
        store = 0,
        load = 1
    };

    CArchive(CFile* pFile, UINT nMode, int nIgnoredBufferSize = 0);

    bool IsLoading() const { return m_bLoading; }
    bool IsStoring() const { return !m_bLoading; }
    UINT Read(void* pBuffer, UINT nBytes) { return m_pFile->Read(pBuffer, nBytes); }
    void Write(const void* pBuffer, UINT nBytes) { m_pFile->Write(pBuffer, nBytes); }
    /// One line without its CR LF; false at the end of the file.
    bool ReadString(CString& strLine);
    void WriteString(const char* szText);
    CFile* GetFile() const { return m_pFile; }
    void Close() {}

private:
    CFile* m_pFile;
    bool m_bLoading;
};
