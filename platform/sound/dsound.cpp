/*
 * Plays PCM sounds through OpenAL behind the interfaces of the header. SoundDevice makes
 * SoundBuffers, and they share one Output with its device, context and mutex. The bytes of a sound
 * are written after Lock, copied to OpenAL by Unlock and started by Play. Without a card a
 * loopback device mixes into memory, and its time moves only when a call runs PassTime. A change
 * of cards is noticed there too: the buffers save their state with Leave, the device is replaced,
 * and Join sets them up on the new one.
 */
#include "dsound.h"
#include "winsystem.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <mutex>
#include <vector>

namespace {

// In hundredths of a decibel. From here down the gain is exactly 0, where the formula in SetVolume
// would still give 0.00001.
constexpr LONG SILENCE = -10000;
// Asked of OpenAL when a context is made. A SoundBuffer holds one source for its whole life, even
// while it is silent.
constexpr int MAX_SOUNDS = 1024;

class SoundBuffer;
using Clock = std::chrono::steady_clock;

/// The present sound card or, without one, a device that mixes into memory as fast as time passes.
class Output
{
public:
    /// The one output of the program, which lives as long as anybody uses it. Null without memory.
    static std::shared_ptr<Output> Get()
    {
        static std::mutex mutex;
        // A weak pointer, so that the devices and buffers alone keep the output alive. After the
        // last of them has gone, the next call opens a new one.
        static std::weak_ptr<Output> current;
        const std::lock_guard lock(mutex);
        std::shared_ptr<Output> output = current.lock();
        if (!output) {
            output = std::make_shared<Output>();
            current = output;
        }
        return output->m_pContext ? output : nullptr;
    }

    Output() { Open(alcOpenDevice(nullptr)); }
    ~Output() { Close(); }

    /// Without a sound card, sounds go on only here. A card that has gone or come is noticed. Call it with the mutex locked.
    void PassTime()
    {
        // Comes first because it may replace the device and with it m_pRender, which tells whether
        // there is anything to mix here.
        FollowCards();
        if (!m_pRender)
            return;
        const auto elapsed = Clock::now() - m_LastRender;
        const auto frames = std::chrono::duration_cast<std::chrono::duration<int64_t, std::ratio<1, LOOPBACK_RATE>>>(elapsed);
        // Advances by the whole frames only, so that the rest counts next time. After 1 ms, 22.05
        // frames are due: 22 are mixed and the 0.05 stays in the clock.
        m_LastRender += std::chrono::duration_cast<Clock::duration>(frames);
        // Room for one second of stereo. Longer times take several passes that overwrite each
        // other, as the mix is thrown away: 50000 frames become 22050, 22050 and 5900.
        std::vector<int16_t> mixed(2 * LOOPBACK_RATE);
        for (int64_t nLeft = frames.count(); nLeft > 0; nLeft -= LOOPBACK_RATE)
            m_pRender(m_pDevice, mixed.data(), ALCsizei(std::min<int64_t>(nLeft, LOOPBACK_RATE)));
    }

    // Guards the sources, the list of buffers and the change of devices. It is not recursive: the
    // constructor and destructor of SoundBuffer, Leave, Join and Attach expect it to be locked
    // already.
    std::mutex mutex;
    std::vector<SoundBuffer*> buffers;   // that play here

private:
    static constexpr int LOOPBACK_RATE = 22050;

    // Takes over an open card, or null for the loopback device. With a card m_pRender stays null,
    // since the card moves the sounds on by itself.
    void Open(ALCdevice* pCard)
    {
        m_pDevice = pCard;
        m_pRender = nullptr;
        if (pCard) {
            const ALCint attributes[] = {ALC_MONO_SOURCES, MAX_SOUNDS, 0};
            m_pContext = alcCreateContext(pCard, attributes);
        } else {
            OpenLoopback();
        }
        alcMakeContextCurrent(m_pContext);
    }

    void Close()
    {
        // A context must not be current when it is destroyed, and it must be gone before its
        // device is closed.
        alcMakeContextCurrent(nullptr);
        if (m_pContext)
            alcDestroyContext(m_pContext);
        if (m_pDevice)
            alcCloseDevice(m_pDevice);
        m_pContext = nullptr;
        m_pDevice = nullptr;
    }

    void FollowCards();

    void OpenLoopback()
    {
        // The loopback functions belong to an extension, so they are looked up by name and may be
        // missing.
        const auto open = reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
        m_pRender = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
        m_pDevice = open ? open(nullptr) : nullptr;
        if (!m_pDevice)
            return;
        // A loopback device has to be told its format. It must match the pairs of int16_t and the
        // rate that PassTime reckons with.
        const ALCint attributes[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT,
                                     ALC_SHORT_SOFT,           ALC_FREQUENCY,   LOOPBACK_RATE,
                                     ALC_MONO_SOURCES,         MAX_SOUNDS,      0};
        m_pContext = alcCreateContext(m_pDevice, attributes);
    }

    ALCdevice* m_pDevice = nullptr;
    ALCcontext* m_pContext = nullptr;
    LPALCRENDERSAMPLESSOFT m_pRender = nullptr;
    Clock::time_point m_LastRender = Clock::now();
    Clock::time_point m_LastLook = Clock::now();   // for a card
};

// AL_NONE means that the format cannot be played. CreateSoundBuffer refuses it, so a SoundBuffer
// can divide by its frame size and sample rate without meeting a zero.
ALenum GetFormat(const WAVEFORMATEX& format)
{
    if (format.wFormatTag != WAVE_FORMAT_PCM || format.nSamplesPerSec == 0)
        return AL_NONE;
    const ALenum formats[2][2] = {{AL_FORMAT_MONO8, AL_FORMAT_STEREO8}, {AL_FORMAT_MONO16, AL_FORMAT_STEREO16}};
    const bool bKnown = (format.wBitsPerSample == 8 || format.wBitsPerSample == 16) && (format.nChannels == 1 || format.nChannels == 2);
    // The row is chosen by the bits and the column by the channels: 16 bits in stereo give
    // formats[1][1]. The test comes first and keeps the indices in range.
    return bKnown ? formats[format.wBitsPerSample == 16][format.nChannels - 1] : AL_NONE;
}

/// Samples as OpenAL keeps them. Sources that still play old ones keep them alive.
struct Samples
{
    Samples() { alGenBuffers(1, &id); }
    ~Samples() { alDeleteBuffers(1, &id); }
    Samples(const Samples&) = delete;
    Samples& operator=(const Samples&) = delete;
    ALuint id = 0;
};

/// What a buffer and its duplicates have in common.
struct SoundData
{
    WAVEFORMATEX format;
    std::vector<BYTE> bytes;
    // The latest upload, null until the first Unlock. A source may still hold an earlier one.
    std::shared_ptr<Samples> samples;
};

class SoundBuffer final : public IDirectSoundBuffer
{
public:
    SoundBuffer(std::shared_ptr<Output> output, std::shared_ptr<SoundData> data, DWORD nFlags)
        : m_pOutput(std::move(output)), m_pData(std::move(data)), m_nFlags(nFlags)
    {
        // Clears an older error, so that the next query speaks of alGenSources alone.
        alGetError();
        alGenSources(1, &m_nSource);
        m_bGood = alGetError() == AL_NO_ERROR;
        alSourcei(m_nSource, AL_SOURCE_RELATIVE, AL_TRUE);
        // One unit straight ahead of the listener, the same distance that SetPan keeps.
        alSource3f(m_nSource, AL_POSITION, 0, 0, -1);
        Attach();
        m_pOutput->buffers.push_back(this);
    }

    ~SoundBuffer()
    {
        // The source goes here, before the members release their samples, because OpenAL does not
        // delete a buffer that a source still uses.
        std::erase(m_pOutput->buffers, this);
        if (m_bGood)
            alDeleteSources(1, &m_nSource);
    }

    bool IsGood() const { return m_bGood; }
    const std::shared_ptr<SoundData>& GetData() const { return m_pData; }
    DWORD GetFlags() const { return m_nFlags; }

    // Hands out the shared bytes themselves. What is written there is heard only after Unlock, and
    // a duplicate sees the same bytes.
    HRESULT Lock(void** ppData, DWORD* pBytes) override
    {
        *ppData = m_pData->bytes.data();
        *pBytes = DWORD(m_pData->bytes.size());
        return S_OK;
    }

    HRESULT Unlock() override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        // A fresh OpenAL buffer, since one that is attached to a source cannot be refilled. If
        // filling fails, the old samples stay in use.
        auto samples = std::make_shared<Samples>();
        if (!Fill(*samples))
            return E_OUTOFMEMORY;
        m_pData->samples = std::move(samples);

        // State and place are read before Attach, which stops the source and loses both.
        const bool bPlaying = GetState() == AL_PLAYING;
        ALint nPosition = 0;
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &nPosition);
        Attach();
        alSourcei(m_nSource, AL_BYTE_OFFSET, nPosition);
        if (bPlaying)
            alSourcePlay(m_nSource);
        return S_OK;
    }

    HRESULT Play(DWORD nFlags) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        const ALint nState = GetState();
        // New samples from the Unlock of a duplicate are taken up here, but not while playing or
        // paused, as attaching would lose the place.
        if (nState != AL_PLAYING && nState != AL_PAUSED && m_pAttached != m_pData->samples)
            Attach();
        alSourcei(m_nSource, AL_LOOPING, nFlags & DSBPLAY_LOOPING ? AL_TRUE : AL_FALSE);
        // alSourcePlay would start a playing source from the beginning, so that one only gets its
        // looping changed. A paused one goes on.
        if (nState != AL_PLAYING) {
            alSourcePlay(m_nSource);
            NoteStart();
        }
        return S_OK;
    }

    /// The position stays, and Play goes on from there.
    HRESULT Stop() override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        // Mixes up to the present before pausing, or the loopback device would pause the sound too
        // early.
        m_pOutput->PassTime();
        alSourcePause(m_nSource);
        m_bStarted = false;
        return S_OK;
    }

    HRESULT GetStatus(DWORD* pStatus) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        *pStatus = GetState() == AL_PLAYING ? DSBSTATUS_PLAYING : 0;
        return S_OK;
    }

    HRESULT SetCurrentPosition(DWORD nBytes) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        alGetError();
        alSourcei(m_nSource, AL_BYTE_OFFSET, ALint(nBytes));
        // OpenAL refuses an offset beyond the end of the samples, which becomes E_INVALIDARG.
        const bool bGood = alGetError() == AL_NO_ERROR;
        if (m_bStarted)
            NoteStart();
        return bGood ? S_OK : E_INVALIDARG;
    }

    HRESULT SetVolume(LONG nVolume) override
    {
        // 2000 hundredths of a decibel are a factor of ten: -2000 gives a gain of 0.1. Values
        // above 0 count as 0.
        const float fGain = nVolume <= SILENCE ? 0 : std::pow(10.0f, float(std::min<LONG>(nVolume, 0)) / 2000);
        return Set(DSBCAPS_CTRLVOLUME, AL_GAIN, fGain);
    }

    HRESULT SetFrequency(DWORD nSamplesPerSec) override
    {
        const DWORD nRate = m_pData->format.nSamplesPerSec;
        // Pitch is the ratio to the sound's own rate: 11025 for a sound of 22050 gives 0.5. Zero
        // brings back the original rate.
        return Set(DSBCAPS_CTRLFREQUENCY, AL_PITCH, nSamplesPerSec ? float(nSamplesPerSec) / float(nRate) : 1);
    }

    HRESULT SetPan(LONG nPan) override
    {
        if (!(m_nFlags & DSBCAPS_CTRLPAN))
            return E_FAIL;
        const float x = float(std::clamp<LONG>(nPan, -10000, 10000)) / 10000;
        const std::lock_guard lock(m_pOutput->mutex);
        // The source moves on a half circle of radius 1, so its distance does not change the
        // loudness. A pan of 6000 gives x = 0.6 and z = -0.8.
        alSource3f(m_nSource, AL_POSITION, x, 0, -std::sqrt(1 - x * x));
        return S_OK;
    }

    ULONG Release() override
    {
        // Deleting this buffer may drop the last other reference, so this copy keeps the mutex
        // alive until the lock is undone.
        const std::shared_ptr<Output> output = m_pOutput;
        const std::lock_guard lock(output->mutex);
        delete this;
        return 0;
    }

    /// Gives back what OpenAL keeps for the sound, before its device goes.
    void Leave()
    {
        alGetSourcef(m_nSource, AL_GAIN, &m_Left.gain);
        alGetSourcef(m_nSource, AL_PITCH, &m_Left.pitch);
        alGetSourcefv(m_nSource, AL_POSITION, m_Left.position);
        alGetSourcei(m_nSource, AL_LOOPING, &m_Left.looping);
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &m_Left.offset);
        // The attached samples may be older than the shared ones, so both are marked. An id of 0
        // is ignored by alDeleteBuffers and tells Join to upload anew.
        for (const auto& samples : {m_pAttached, m_pData->samples})
            if (samples)
                samples->id = 0;
    }

    /// Continues on a new device, at the place that the sound would have reached by now.
    void Join()
    {
        alGenSources(1, &m_nSource);
        alSourcei(m_nSource, AL_SOURCE_RELATIVE, AL_TRUE);
        alSourcef(m_nSource, AL_GAIN, m_Left.gain);
        alSourcef(m_nSource, AL_PITCH, m_Left.pitch);
        alSourcefv(m_nSource, AL_POSITION, m_Left.position);
        alSourcei(m_nSource, AL_LOOPING, m_Left.looping);
        // Of several duplicates, the first to arrive uploads the shared samples. The others find
        // an id and just attach them.
        if (m_pData->samples && !m_pData->samples->id) {
            alGenBuffers(1, &m_pData->samples->id);
            Fill(*m_pData->samples);
        }
        Attach();
        const size_t nFrame = GetFrameBytes(), nFrames = m_pData->bytes.size() / nFrame;
        size_t nPlace = size_t(m_Left.offset) / nFrame;
        if (m_bStarted) {
            const double fSeconds = std::chrono::duration<double>(Clock::now() - m_StartTime).count();
            // The place is reckoned from the clock: started at frame 0 with 22050 Hz and pitch
            // 0.5, a sound is at frame 44100 after 4 seconds.
            nPlace = m_nStartFrame + size_t(fSeconds * m_Left.pitch * m_pData->format.nSamplesPerSec);
        }
        // An empty sound has no place, and one that would have ended by now stays silent.
        if (!nFrames || (nPlace >= nFrames && !m_Left.looping))
            return;
        // Loops wrap around: place 5000 in a loop of 2000 frames is frame 1000, which is byte 2000
        // in 16-bit mono.
        alSourcei(m_nSource, AL_BYTE_OFFSET, ALint(nPlace % nFrames * nFrame));
        if (m_bStarted)
            alSourcePlay(m_nSource);
    }

private:
    struct Left   // what a source is set to
    {
        float gain = 1, pitch = 1, position[3] = {};
        ALint looping = AL_FALSE, offset = 0;
    };

    size_t GetFrameBytes() const { return m_pData->format.nChannels * m_pData->format.wBitsPerSample / 8; }

    bool Fill(const Samples& samples) const
    {
        // Cuts off an incomplete last frame, which OpenAL would reject: 10 bytes of 16-bit stereo
        // become 8.
        const size_t nWhole = m_pData->bytes.size() / GetFrameBytes() * GetFrameBytes();
        alGetError();
        alBufferData(samples.id, GetFormat(m_pData->format), m_pData->bytes.data(), ALsizei(nWhole),
                     ALsizei(m_pData->format.nSamplesPerSec));
        return alGetError() == AL_NO_ERROR;
    }

    // Remembers where and when the sound started, from which Join works out its place on another
    // device.
    void NoteStart()
    {
        ALint nPlace = 0;
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &nPlace);
        m_nStartFrame = size_t(nPlace) / GetFrameBytes();
        m_StartTime = Clock::now();
        m_bStarted = true;
    }

    HRESULT Set(DWORD nFlag, ALenum nProperty, float fValue)
    {
        if (!(m_nFlags & nFlag))
            return E_FAIL;
        const std::lock_guard lock(m_pOutput->mutex);
        alSourcef(m_nSource, nProperty, fValue);
        return S_OK;
    }

    ALint GetState() const
    {
        ALint nState = AL_STOPPED;
        alGetSourcei(m_nSource, AL_SOURCE_STATE, &nState);
        return nState;
    }

    void Attach()
    {
        alSourceStop(m_nSource);
        alSourcei(m_nSource, AL_BUFFER, m_pData->samples ? ALint(m_pData->samples->id) : AL_NONE);
        // Replaced only after the source has let go of the old samples, because this may be their
        // last owner and delete them.
        m_pAttached = m_pData->samples;
    }

    std::shared_ptr<Output> m_pOutput;   // outlives the samples
    std::shared_ptr<SoundData> m_pData;
    std::shared_ptr<Samples> m_pAttached;
    DWORD m_nFlags;
    ALuint m_nSource = 0;
    bool m_bGood = false;
    bool m_bStarted = false;   // and not stopped, though it may have ended
    Clock::time_point m_StartTime;
    size_t m_nStartFrame = 0;
    Left m_Left;
};

// Expects the mutex to be locked. A working card is kept. A lost one gives way to another card or,
// if none opens, to the loopback device, which in turn is left as soon as a card opens.
void Output::FollowCards()
{
    constexpr auto pause = std::chrono::seconds(3);
    if (Clock::now() - m_LastLook < pause || IsUnattended())
        return;
    m_LastLook = Clock::now();
    // Stays true for the loopback device and where the extension is missing, so neither counts as
    // a lost card.
    ALCint nConnected = ALC_TRUE;
    if (!m_pRender && alcIsExtensionPresent(m_pDevice, "ALC_EXT_disconnect"))
        alcGetIntegerv(m_pDevice, ALC_CONNECTED, 1, &nConnected);
    ALCdevice* pCard = m_pRender || !nConnected ? alcOpenDevice(nullptr) : nullptr;
    if (!pCard && nConnected)
        return;
    // Sources and samples belong to the old device, so the whole list has to leave before Close
    // and can join only after Open.
    for (SoundBuffer* pBuffer : buffers)
        pBuffer->Leave();
    Close();
    Open(pCard);
    for (SoundBuffer* pBuffer : buffers)
        pBuffer->Join();
}

class SoundDevice final : public IDirectSound8
{
public:
    explicit SoundDevice(std::shared_ptr<Output> output) : m_pOutput(std::move(output)) {}

    HRESULT CreateSoundBuffer(const WAVEFORMATEX& format, DWORD nBytes, DWORD nFlags, IDirectSoundBuffer** ppBuffer) override
    {
        *ppBuffer = nullptr;
        if (GetFormat(format) == AL_NONE)
            return E_INVALIDARG;
        // 8-bit PCM is unsigned with its middle at 128, while 16-bit PCM is signed around 0.
        const BYTE nSilent = format.wBitsPerSample == 8 ? 0x80 : 0;
        return Create(std::make_shared<SoundData>(SoundData{format, std::vector<BYTE>(nBytes, nSilent), nullptr}), nFlags, ppBuffer);
    }

    HRESULT DuplicateSoundBuffer(IDirectSoundBuffer* pOriginal, IDirectSoundBuffer** ppBuffer) override
    {
        const auto pSource = static_cast<SoundBuffer*>(pOriginal);
        // Only data and flags are passed on. The duplicate starts at full volume, in the centre
        // and at the sound's own rate.
        return Create(pSource->GetData(), pSource->GetFlags(), ppBuffer);
    }

    ULONG Release() override
    {
        delete this;
        return 0;
    }

private:
    HRESULT Create(std::shared_ptr<SoundData> data, DWORD nFlags, IDirectSoundBuffer** ppBuffer)
    {
        const std::lock_guard lock(m_pOutput->mutex);
        // Declared after the lock, so that a failed buffer is deleted, and leaves the list, while
        // the mutex is still held.
        auto created = std::make_unique<SoundBuffer>(m_pOutput, std::move(data), nFlags);
        const bool bGood = created->IsGood();
        *ppBuffer = bGood ? created.release() : nullptr;
        return bGood ? S_OK : E_OUTOFMEMORY;
    }

    std::shared_ptr<Output> m_pOutput;
};

}

HRESULT DirectSoundCreate8(IDirectSound8** ppDevice)
{
    std::shared_ptr<Output> output = Output::Get();
    *ppDevice = output ? new SoundDevice(std::move(output)) : nullptr;
    return *ppDevice ? S_OK : E_OUTOFMEMORY;
}

const BYTE* RiffFind(const BYTE* pBegin, const BYTE* pEnd, const char id[5], DWORD* pBytes)
{
    constexpr size_t nHeadSize = 8;
    while (size_t(pEnd - pBegin) >= nHeadSize) {
        DWORD nSize;
        // Copied bytewise because a chunk may begin at an odd address.
        memcpy(&nSize, pBegin + 4, sizeof nSize);
        const BYTE* pData = pBegin + nHeadSize;
        const size_t nLeft = size_t(pEnd - pData);
        if (memcmp(pBegin, id, 4) == 0) {
            *pBytes = DWORD(std::min<size_t>(nSize, nLeft));
            return pData;
        }
        // Chunks of odd size are followed by a padding byte, so a size of 3 skips 4. The limit
        // keeps a damaged size from leading past the end.
        pBegin = pData + std::min(size_t(nSize) + (nSize & 1), nLeft);
    }
    return nullptr;
}
