#pragma once

#include "wintypes.h"

#include <string>
#include <string_view>

/// The Linux name behind a path such as "C:\dir\file", found without regard to letter case. Always gives a name,
/// whether or not anything of that name exists. An empty path stays empty and names nothing.
std::string ToLinuxPath(const char* szPath);

/// Of a Linux path: also a link that leads nowhere exists.
bool PathExists(const std::string& linuxPath);

/// Whether the folder "data" beside the program is the one that the build makes: the sources have such a folder, too.
bool IsInStartFolder();

/// "/srv/Data" -> "C:\srv\Data"; a relative name stays relative.
std::string ToDrivePath(std::string_view linuxPath);

/// Where the file lies when the path is a link to it: what belongs to it is beside it there. Linked folders on the way stay as they
/// are, and so does any other path.
std::string FollowFileLink(const std::string& drivePath);

/// The folder of this user's settings and of the drives other than C:, as a Linux path; made when missing.
std::string GetUserFolder();
