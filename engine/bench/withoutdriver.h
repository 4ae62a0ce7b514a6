#pragma once
#include <epoxy/gl.h>
#include <type_traits>

/// While it lives, a function of the driver does nothing.
template <auto& Function>
class Without
{
public:
    Without() { Replace(Function); }
    ~Without() { Function = m_Real; }
    Without(const Without&) = delete;
    Without& operator=(const Without&) = delete;

private:
    template <class... Arguments>
    static void Replace(void (*&function)(Arguments...))
    {
        function = [](Arguments...) {};
    }

    const std::remove_reference_t<decltype(Function)> m_Real = Function;
};

/// What is left of a frame is the time that its draws take to be put together.
struct WithoutDriver
{
    const Without<epoxy_glProgramUniform4fv> m_NoRegisters;
    const Without<epoxy_glBindVertexBuffers> m_NoVertices;
    const Without<epoxy_glVertexArrayElementBuffer> m_NoIndices;
    const Without<epoxy_glNamedBufferSubData> m_NoData;
    const Without<epoxy_glTextureSubImage2D> m_NoTexels;
    const Without<epoxy_glInvalidateBufferData> m_NoDiscard;
    const Without<epoxy_glBlitNamedFramebuffer> m_NoCopies;
    const Without<epoxy_glClear> m_NoClears;
    const Without<epoxy_glDrawArrays> m_NoPlainDraws;
    const Without<epoxy_glDrawElementsBaseVertex> m_NoDraws;
    const Without<epoxy_glDrawElementsInstancedBaseVertex> m_NoInstances;
};
