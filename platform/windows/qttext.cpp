#include "qttext.h"

#include "wintext.h"

#include <QRegularExpression>

QString ToQt(std::string_view text)
{
    const std::string utf8 = ToUtf8(text);
    return QString::fromUtf8(utf8.data(), qsizetype(utf8.size()));
}

QString ToShown(std::string_view text)
{
    static const QRegularExpression drive(R"(\b[Cc]:\\)");
    QString shown = ToQt(text);
    for (qsizetype nPath; (nPath = shown.indexOf(drive)) != -1;) {
        shown.replace(nPath, 3, "/");
        for (qsizetype i = nPath; i < shown.size() && shown[i] != '"' && shown[i] != '\n'; ++i)
            if (shown[i] == '\\')
                shown[i] = '/';
    }
    return shown;
}

std::string FromQt(const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    return FromUtf8({utf8.data(), size_t(utf8.size())});
}
