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

constexpr LONG silence = -10000;
constexpr int maxSounds = 1024;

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
        FollowCards();
        if (!m_pRender)
            return;
        const auto elapsed = Clock::now() - m_LastRender;
        const auto frames = std::chrono::duration_cast<std::chrono::duration<int64_t, std::ratio<1, loopbackRate>>>(elapsed);
        m_LastRender += std::chrono::duration_cast<Clock::duration>(frames);
        std::vector<int16_t> mixed(2 * loopbackRate);
        for (int64_t left = frames.count(); left > 0; left -= loopbackRate)
            m_pRender(m_pDevice, mixed.data(), ALCsizei(std::min<int64_t>(left, loopbackRate)));
    }

    std::mutex mutex;
    std::vector<SoundBuffer*> buffers;   // that play here

private:
    static constexpr int loopbackRate = 22050;

    void Open(ALCdevice* card)
    {
        m_pDevice = card;
        m_pRender = nullptr;
        if (card) {
            const ALCint attributes[] = {ALC_MONO_SOURCES, maxSounds, 0};
            m_pContext = alcCreateContext(card, attributes);
        } else {
            OpenLoopback();
        }
        alcMakeContextCurrent(m_pContext);
    }

    void Close()
    {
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
        const auto open = reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
        m_pRender = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
        m_pDevice = open ? open(nullptr) : nullptr;
        if (!m_pDevice)
            return;
        const ALCint attributes[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT,
                                     ALC_SHORT_SOFT,           ALC_FREQUENCY,   loopbackRate,
                                     ALC_MONO_SOURCES,         maxSounds,       0};
        m_pContext = alcCreateContext(m_pDevice, attributes);
    }

    ALCdevice* m_pDevice = nullptr;
    ALCcontext* m_pContext = nullptr;
    LPALCRENDERSAMPLESSOFT m_pRender = nullptr;
    Clock::time_point m_LastRender = Clock::now();
    Clock::time_point m_LastLook = Clock::now();   // for a card
};

ALenum GetFormat(const WAVEFORMATEX& format)
{
    if (format.wFormatTag != WAVE_FORMAT_PCM || format.nSamplesPerSec == 0)
        return AL_NONE;
    const ALenum formats[2][2] = {{AL_FORMAT_MONO8, AL_FORMAT_STEREO8}, {AL_FORMAT_MONO16, AL_FORMAT_STEREO16}};
    const bool known = (format.wBitsPerSample == 8 || format.wBitsPerSample == 16) && (format.nChannels == 1 || format.nChannels == 2);
    return known ? formats[format.wBitsPerSample == 16][format.nChannels - 1] : AL_NONE;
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
    std::shared_ptr<Samples> samples;
};

class SoundBuffer final : public IDirectSoundBuffer
{
public:
    SoundBuffer(std::shared_ptr<Output> output, std::shared_ptr<SoundData> data, DWORD flags)
        : m_pOutput(std::move(output)), m_pData(std::move(data)), m_nFlags(flags)
    {
        alGetError();
        alGenSources(1, &m_nSource);
        m_bGood = alGetError() == AL_NO_ERROR;
        alSourcei(m_nSource, AL_SOURCE_RELATIVE, AL_TRUE);
        alSource3f(m_nSource, AL_POSITION, 0, 0, -1);
        Attach();
        m_pOutput->buffers.push_back(this);
    }

    ~SoundBuffer()
    {
        std::erase(m_pOutput->buffers, this);
        if (m_bGood)
            alDeleteSources(1, &m_nSource);
    }

    bool IsGood() const { return m_bGood; }
    const std::shared_ptr<SoundData>& GetData() const { return m_pData; }
    DWORD GetFlags() const { return m_nFlags; }

    HRESULT Lock(void** data, DWORD* bytes) override
    {
        *data = m_pData->bytes.data();
        *bytes = DWORD(m_pData->bytes.size());
        return S_OK;
    }

    HRESULT Unlock() override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        auto samples = std::make_shared<Samples>();
        if (!Fill(*samples))
            return E_OUTOFMEMORY;
        m_pData->samples = std::move(samples);

        const bool playing = GetState() == AL_PLAYING;
        ALint position = 0;
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &position);
        Attach();
        alSourcei(m_nSource, AL_BYTE_OFFSET, position);
        if (playing)
            alSourcePlay(m_nSource);
        return S_OK;
    }

    HRESULT Play(DWORD flags) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        const ALint state = GetState();
        if (state != AL_PLAYING && state != AL_PAUSED && m_pAttached != m_pData->samples)
            Attach();
        alSourcei(m_nSource, AL_LOOPING, flags & DSBPLAY_LOOPING ? AL_TRUE : AL_FALSE);
        if (state != AL_PLAYING) {
            alSourcePlay(m_nSource);
            NoteStart();
        }
        return S_OK;
    }

    /// The position stays, and Play goes on from there.
    HRESULT Stop() override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        alSourcePause(m_nSource);
        m_bStarted = false;
        return S_OK;
    }

    HRESULT GetStatus(DWORD* status) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        m_pOutput->PassTime();
        *status = GetState() == AL_PLAYING ? DSBSTATUS_PLAYING : 0;
        return S_OK;
    }

    HRESULT SetCurrentPosition(DWORD bytes) override
    {
        const std::lock_guard lock(m_pOutput->mutex);
        alGetError();
        alSourcei(m_nSource, AL_BYTE_OFFSET, ALint(bytes));
        const bool good = alGetError() == AL_NO_ERROR;
        if (m_bStarted)
            NoteStart();
        return good ? S_OK : E_INVALIDARG;
    }

    HRESULT SetVolume(LONG volume) override
    {
        const float gain = volume <= silence ? 0 : std::pow(10.0f, float(std::min<LONG>(volume, 0)) / 2000);
        return Set(DSBCAPS_CTRLVOLUME, AL_GAIN, gain);
    }

    HRESULT SetFrequency(DWORD samplesPerSec) override
    {
        const DWORD rate = m_pData->format.nSamplesPerSec;
        return Set(DSBCAPS_CTRLFREQUENCY, AL_PITCH, samplesPerSec ? float(samplesPerSec) / float(rate) : 1);
    }

    HRESULT SetPan(LONG pan) override
    {
        if (!(m_nFlags & DSBCAPS_CTRLPAN))
            return E_FAIL;
        const float x = float(std::clamp<LONG>(pan, -10000, 10000)) / 10000;
        const std::lock_guard lock(m_pOutput->mutex);
        alSource3f(m_nSource, AL_POSITION, x, 0, -std::sqrt(1 - x * x));
        return S_OK;
    }

    ULONG Release() override
    {
        const std::shared_ptr<Output> output = m_pOutput;
        const std::lock_guard lock(output->mutex);
        delete this;
        return 0;
    }

    /// Before the output's device goes, with all that OpenAL keeps for it.
    void Leave()
    {
        alGetSourcef(m_nSource, AL_GAIN, &m_Left.gain);
        alGetSourcef(m_nSource, AL_PITCH, &m_Left.pitch);
        alGetSourcefv(m_nSource, AL_POSITION, m_Left.position);
        alGetSourcei(m_nSource, AL_LOOPING, &m_Left.looping);
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &m_Left.offset);
        for (const auto& samples : {m_pAttached, m_pData->samples})
            if (samples)
                samples->id = 0;
    }

    /// Goes on at the next device where the sound would be by now.
    void Join()
    {
        alGenSources(1, &m_nSource);
        alSourcei(m_nSource, AL_SOURCE_RELATIVE, AL_TRUE);
        alSourcef(m_nSource, AL_GAIN, m_Left.gain);
        alSourcef(m_nSource, AL_PITCH, m_Left.pitch);
        alSourcefv(m_nSource, AL_POSITION, m_Left.position);
        alSourcei(m_nSource, AL_LOOPING, m_Left.looping);
        if (m_pData->samples && !m_pData->samples->id) {
            alGenBuffers(1, &m_pData->samples->id);
            Fill(*m_pData->samples);
        }
        Attach();
        const size_t frame = GetFrameBytes(), frames = m_pData->bytes.size() / frame;
        size_t place = size_t(m_Left.offset) / frame;
        if (m_bStarted) {
            const double seconds = std::chrono::duration<double>(Clock::now() - m_StartTime).count();
            place = m_nStartFrame + size_t(seconds * m_Left.pitch * m_pData->format.nSamplesPerSec);
        }
        if (!frames || (place >= frames && !m_Left.looping))
            return;
        alSourcei(m_nSource, AL_BYTE_OFFSET, ALint(place % frames * frame));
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
        const size_t whole = m_pData->bytes.size() / GetFrameBytes() * GetFrameBytes();
        alGetError();
        alBufferData(samples.id, GetFormat(m_pData->format), m_pData->bytes.data(), ALsizei(whole),
                     ALsizei(m_pData->format.nSamplesPerSec));
        return alGetError() == AL_NO_ERROR;
    }

    void NoteStart()
    {
        ALint place = 0;
        alGetSourcei(m_nSource, AL_BYTE_OFFSET, &place);
        m_nStartFrame = size_t(place) / GetFrameBytes();
        m_StartTime = Clock::now();
        m_bStarted = true;
    }

    HRESULT Set(DWORD flag, ALenum property, float value)
    {
        if (!(m_nFlags & flag))
            return E_FAIL;
        const std::lock_guard lock(m_pOutput->mutex);
        alSourcef(m_nSource, property, value);
        return S_OK;
    }

    ALint GetState() const
    {
        ALint state = AL_STOPPED;
        alGetSourcei(m_nSource, AL_SOURCE_STATE, &state);
        return state;
    }

    void Attach()
    {
        alSourceStop(m_nSource);
        alSourcei(m_nSource, AL_BUFFER, m_pData->samples ? ALint(m_pData->samples->id) : AL_NONE);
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

void Output::FollowCards()
{
    constexpr auto pause = std::chrono::seconds(3);
    if (Clock::now() - m_LastLook < pause || IsUnattended())
        return;
    m_LastLook = Clock::now();
    ALCint connected = ALC_TRUE;
    if (!m_pRender && alcIsExtensionPresent(m_pDevice, "ALC_EXT_disconnect"))
        alcGetIntegerv(m_pDevice, ALC_CONNECTED, 1, &connected);
    ALCdevice* card = m_pRender || !connected ? alcOpenDevice(nullptr) : nullptr;
    if (!card && connected)
        return;
    for (SoundBuffer* buffer : buffers)
        buffer->Leave();
    Close();
    Open(card);
    for (SoundBuffer* buffer : buffers)
        buffer->Join();
}

class SoundDevice final : public IDirectSound8
{
public:
    explicit SoundDevice(std::shared_ptr<Output> output) : m_pOutput(std::move(output)) {}

    HRESULT CreateSoundBuffer(const WAVEFORMATEX& format, DWORD bytes, DWORD flags, IDirectSoundBuffer** buffer) override
    {
        *buffer = nullptr;
        if (GetFormat(format) == AL_NONE)
            return E_INVALIDARG;
        const BYTE silent = format.wBitsPerSample == 8 ? 0x80 : 0;
        return Create(std::make_shared<SoundData>(SoundData{format, std::vector<BYTE>(bytes, silent), nullptr}), flags, buffer);
    }

    HRESULT DuplicateSoundBuffer(IDirectSoundBuffer* original, IDirectSoundBuffer** buffer) override
    {
        const auto source = static_cast<SoundBuffer*>(original);
        return Create(source->GetData(), source->GetFlags(), buffer);
    }

    ULONG Release() override
    {
        delete this;
        return 0;
    }

private:
    HRESULT Create(std::shared_ptr<SoundData> data, DWORD flags, IDirectSoundBuffer** buffer)
    {
        const std::lock_guard lock(m_pOutput->mutex);
        auto created = std::make_unique<SoundBuffer>(m_pOutput, std::move(data), flags);
        const bool good = created->IsGood();
        *buffer = good ? created.release() : nullptr;
        return good ? S_OK : E_OUTOFMEMORY;
    }

    std::shared_ptr<Output> m_pOutput;
};

}

HRESULT DirectSoundCreate8(IDirectSound8** device)
{
    std::shared_ptr<Output> output = Output::Get();
    *device = output ? new SoundDevice(std::move(output)) : nullptr;
    return *device ? S_OK : E_OUTOFMEMORY;
}

const BYTE* RiffFind(const BYTE* begin, const BYTE* end, const char id[5], DWORD* bytes)
{
    constexpr size_t headSize = 8;
    while (size_t(end - begin) >= headSize) {
        DWORD size;
        memcpy(&size, begin + 4, sizeof size);
        const BYTE* data = begin + headSize;
        const size_t left = size_t(end - data);
        if (memcmp(begin, id, 4) == 0) {
            *bytes = DWORD(std::min<size_t>(size, left));
            return data;
        }
        begin = data + std::min(size_t(size) + (size & 1), left);
    }
    return nullptr;
}
