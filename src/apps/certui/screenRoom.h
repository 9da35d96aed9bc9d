#pragma once

#include <QScreen>
#include <QWidget>

namespace quillmark::certui {

// How large a window may be on its screen, without the frame that the desktop puts around it.
inline QSize screenRoom(const QWidget& window) {
    constexpr QSize frame(16, 48);
    return window.screen()->availableSize() - frame;
}

}  // namespace quillmark::certui
