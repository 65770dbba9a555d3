#pragma once

#include "WebService.h"

#include <functional>
#include <map>

class QFormLayout;

// The controls for a service's options, as rows of somebody's form.
class ServiceOptionFields {
public:
    using Changed = std::function<void(const QString &key, const QString &value)>; // by the user

    ServiceOptionFields(const WebService &service, QFormLayout &form, const Changed &changed);
    void show(const QVariantMap &values) const;

private:
    std::map<QString, std::function<void(int)>> m_shows;
};
