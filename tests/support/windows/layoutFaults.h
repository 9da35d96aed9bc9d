#pragma once

#include <string>
#include <vector>

class QWidget;

// Faults that a user would see in a window that is shown: cut texts, controls that overlap or stick out, and
// two enabled controls with the same keyboard shortcut, such as Alt+S.
std::vector<std::string> layoutFaults(const QWidget& window);
