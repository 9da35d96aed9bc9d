#pragma once

// Defines the type id of a class that is derived from LxObjectBase. Write this macro as the first line of the
// class's public part. isA() also accepts the ids that `Base` accepts. `Base` may be a more distant base of
// `Class`: LxNodeList, for example, names LxRCObject.
#define TRELCOMMON_TYPE(Class, Base, id)              \
    static unsigned getStaticTypeID() {               \
        return id;                                    \
    }                                                 \
    unsigned getTypeID() const override {             \
        return id;                                    \
    }                                                 \
    bool isA(unsigned typeId) const override {        \
        return typeId == (id) || Base::isA(typeId);   \
    }                                                 \
    icu::UnicodeString getTypeName() const override { \
        return u"" #Class;                            \
    }
