#include "textures.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>
#include <vector>

#include "maker.h"

namespace {

std::vector<const Texture*>& GetTextures()
{
    static std::vector<const Texture*> list;
    return list;
}

void PaintTextures(const std::filesystem::path&, Output& output)
{
    const std::vector<const Texture*>& list = GetTextures();
    std::atomic<size_t> next = 0;
    std::exception_ptr error;
    const auto work = [&] {
        try {
            for (size_t i; (i = next++) < list.size();) {
                const Texture& texture = *list[i];
                Paint picture(texture.nWidth, texture.nHeight);
                texture.paint(picture);
                output.Put(texture.szName, MakeDds(picture, texture.format, texture.mips));
            }
        } catch (...) {
            error = std::current_exception();
        }
    };
    {
        std::vector<std::jthread> threads;
        for (unsigned i = 0; i < std::max(std::thread::hardware_concurrency(), 1u); ++i)
            threads.emplace_back(work);
    }
    if (error)
        std::rethrow_exception(error);
}

const Maker TEXTURES("textures", PaintTextures);

}

TextureTable::TextureTable(const Texture* pFirst, int nCount)
{
    for (int i = 0; i < nCount; ++i)
        GetTextures().push_back(pFirst + i);
}
