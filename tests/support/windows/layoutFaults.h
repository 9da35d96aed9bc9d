#pragma once

#include <string>
#include <vector>

class QWidget;

// Faults that a user would see in a window that is shown: cut texts, controls that overlap or stick out, two
// enabled controls with the same letter to press.
std::vector<std::string> layoutFaults(const QWidget& window);
