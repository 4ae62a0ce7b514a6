// The engine's answers to the physics layer: its messages, its trigger events, its debug geometry and its byte streams.
#pragma once

#include "nxphysics.h"

#include <cstdio>
#include <vector>

class CTwUserOutputStream : public NxOutputStream
{
public:
    void ReportError(int nCode, const char* szMessage, const char* szFile, int nLine) override;
    int ReportAssertion(const char* szMessage, const char* szFile, int nLine) override;
    void Print(const char* szMessage) override;
};

/// Passes an event on to the trigger that owns the shape.
class CTwTriggerReport : public NxTriggerReport
{
public:
    void onTrigger(NxShape& trigger, NxShape& other, int nStatus) override;
};

class CTwUserDebugRenderer : public NxDebugRenderer
{
public:
    void renderData(const NxDebugRenderable& data) override;
};

CTwUserOutputStream* GetUserOutputStream();
CTwTriggerReport* GetUserTriggerReport();
CTwUserDebugRenderer* GetUserDebugRenderer();

/// The numbers of a stream, in the machine's byte order, in terms of its blocks.
class CTwNxStream : public NxStream
{
public:
    BYTE ReadByte() override { return ReadValue<BYTE>(); }
    WORD ReadWord() override { return ReadValue<WORD>(); }
    DWORD ReadDword() override { return ReadValue<DWORD>(); }
    float ReadFloat() override { return ReadValue<float>(); }
    double ReadDouble() override { return ReadValue<double>(); }
    NxStream& StoreByte(BYTE nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreWord(WORD nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreDword(DWORD nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreFloat(float fValue) override { return StoreBuffer(&fValue, sizeof fValue); }
    NxStream& StoreDouble(double fValue) override { return StoreBuffer(&fValue, sizeof fValue); }

private:
    template <class T>
    T ReadValue()
    {
        T value{};
        ReadBuffer(&value, sizeof value);
        return value;
    }
};

class CTwUserStream : public CTwNxStream
{
public:
    CTwUserStream(const char* szFile, bool bLoad);
    ~CTwUserStream() override;
    CTwUserStream(const CTwUserStream&) = delete;
    CTwUserStream& operator=(const CTwUserStream&) = delete;

    bool IsOpen() const { return m_pFile != nullptr; }
    void ReadBuffer(void* pData, UINT nBytes) override;
    NxStream& StoreBuffer(const void* pData, UINT nBytes) override;

private:
    FILE* m_pFile;
};

class CTwMemoryWriteBuffer : public CTwNxStream
{
public:
    void ReadBuffer(void* pData, UINT nBytes) override;   // not supported
    NxStream& StoreBuffer(const void* pData, UINT nBytes) override;
    const BYTE* GetData() const { return m_Data.data(); }

private:
    std::vector<BYTE> m_Data;
};

/// Reads what a write buffer holds, which must outlive it.
class CTwMemoryReadBuffer : public CTwNxStream
{
public:
    explicit CTwMemoryReadBuffer(const BYTE* pData) : m_pPosition(pData) {}
    void ReadBuffer(void* pData, UINT nBytes) override;
    NxStream& StoreBuffer(const void* pData, UINT nBytes) override;   // not supported

private:
    const BYTE* m_pPosition;
};
