#pragma once

#include <span>

#include "imaging/picture.h"

// Each of these functions reads one format of picture files. It takes over the bytes of the file, so that the
// picture can use them without a copy.
namespace qmgs {

Picture readJpeg(Bytes file, std::size_t limit);
Picture readPng(Bytes file, std::size_t limit);
Picture readTiff(Bytes file, std::size_t limit);
Picture readGif(Bytes file, std::size_t limit);
Picture readBmp(Bytes file, std::size_t limit);

}  // namespace qmgs
