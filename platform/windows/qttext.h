// Texts of the programs as Qt's, and back. For sources that build on widgets.
#pragma once

#include <QString>
#include <string>
#include <string_view>

QString ToQt(std::string_view text);
/// The same for people, who have no drive C: paths read as on their system. For titles, menus and messages.
QString ToShown(std::string_view text);
std::string FromQt(const QString& text);
