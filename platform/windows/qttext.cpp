#include "qttext.h"

#include "wintext.h"

QString ToQt(std::string_view text)
{
    const std::string utf8 = ToUtf8(text);
    return QString::fromUtf8(utf8.data(), qsizetype(utf8.size()));
}

std::string FromQt(const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    return FromUtf8({utf8.data(), size_t(utf8.size())});
}
