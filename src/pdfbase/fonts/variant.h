#pragma once

#include <any>

namespace PDF_Base {

// A value of any type, for lists of parameters that have different types. std::any_cast<T>(&variant) gives a
// pointer to the value, or null when it is of another type.
using Variant = std::any;

}  // namespace PDF_Base
