#pragma once

#include <string>
#include <vector>

class QWidget;

// What a user would find badly made in a window that is shown: cut texts, controls that overlap or stick out,
// two enabled controls with the same letter to press.
std::vector<std::string> layoutFaults(const QWidget& window);
