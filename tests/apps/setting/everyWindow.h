#pragma once

#include <functional>
#include <string>

class QWidget;

// Opens the windows of the program one after the other, filled with the settings of a user, and calls `visit`
// for each. A window that shows something new is visited again. The texts are in the language that LC_ALL
// names.
void visitEveryWindow(const std::function<void(const std::string& name, QWidget& window)>& visit);
