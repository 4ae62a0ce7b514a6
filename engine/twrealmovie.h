#pragma once

class CTwDataStream;

/// The kernel's place for a movie. It has no objects: saving writes nothing, loading fails.
class CTwRealMovie
{
public:
    virtual ~CTwRealMovie() = default;
    virtual void Save(CTwDataStream* /*pStream*/) {}
    virtual int Load(CTwDataStream* /*pStream*/) { return 0; }
    void UpdateObjects(float /*fFrame*/, int /*nFrame*/) {}
    void AllocateData() {}
};
