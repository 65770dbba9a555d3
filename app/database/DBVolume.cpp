#include "DBVolume.h"

std::string DBVolume::relative(const std::filesystem::path &inside) const
{
    return path == "/" ? inside.native() : inside.native().substr(path.native().size());
}

std::filesystem::path DBVolume::absolute(const std::string &relative) const
{
    return path == "/" ? relative : path.native() + relative;
}

DBVolume DBVolumes::volumeOf(const std::filesystem::path &path) const
{
    const Volume volume = VolumeTable::shared().volumeOf(path).value_or(Volume());
    const Mount mount(volume.device, volume.root, volume.path);
    {
        std::lock_guard lock(m_mutex);
        if (const auto known = m_identities.find(mount); known != m_identities.end())
            return {known->second, volume.device, volume.path, volume.keepsIdentities()};
    }
    const std::string identity = VolumeTable::identityOf(volume);
    std::lock_guard lock(m_mutex);
    m_identities[mount] = identity;
    return {identity, volume.device, volume.path, volume.keepsIdentities()};
}

void DBVolumes::forget()
{
    std::lock_guard lock(m_mutex);
    m_identities.clear();
}
