#pragma once

namespace QMPlexaCP {

class SigningContext {};

}  // namespace QMPlexaCP
