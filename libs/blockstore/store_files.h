#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/file.h"

namespace QV {

// The temporary files behind the blocks. Many processes share a folder of them, and folders come and go:
// whoever uses a file holds a lock on it, and a file that nobody holds was left by a process that died.

// A new file in the folder, which is made when it's missing: the prefix, eight hexadecimal digits and ".tmp".
File CreateStoreFile(const std::string& folder, const std::string& prefix, std::string& path);

// Opens a file that another store made, too; fails when it's gone.
File OpenStoreFile(const std::string& path);

// Whether a file name is one that CreateStoreFile gives.
bool IsStoreFileName(std::string_view name, std::string_view prefix);

// The names of the files in the folder that end in ".tmp".
std::vector<std::string> ListTemporaryFiles(const std::string& folder);

// Both delete the folder, too, when nothing is left in it.
void DeleteStoreFile(const std::string& path);
void DeleteUnheldFile(const std::string& path);

}  // namespace QV
