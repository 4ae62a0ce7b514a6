/*
 * Converts text to QString and back in two steps with UTF-8 between them; sizes are passed along
 * instead of a terminating zero.
 */
#include "qttext.h"

#include "printtotext.h"
#include "wintext.h"

QString ToQt(std::string_view text)
{
    const std::string utf8 = ToUtf8(text);
    return QString::fromUtf8(utf8.data(), qsizetype(utf8.size()));
}

QString ToShown(std::string_view text) { return QString::fromStdString(ToShownUtf8(text)); }

std::string FromQt(const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    return FromUtf8({utf8.data(), size_t(utf8.size())});
}
