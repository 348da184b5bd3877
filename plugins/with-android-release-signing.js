/**
 * Appends a Gradle block that signs releases with a keystore, alias and passwords read from four
 * environment variables. Once Gradle knows its tasks, a build that packages or bundles this
 * project's release stops if a variable is unset or empty. It also stops for the debug key,
 * recognised by the keystore's bytes or by the alias. Other builds return early and need none of
 * the variables.
 */
const appendToAppGradle = require('./appendToAppGradle');

// Gradle reads the environment itself, so that no password is written into the project.
const SIGNING = `
// Releases are signed with the key that the environment names, never with the template's public debug key.
def releaseKey = ['TAMSEL_KEYSTORE', 'TAMSEL_KEYSTORE_PASSWORD', 'TAMSEL_KEY_ALIAS', 'TAMSEL_KEY_PASSWORD']
    .collectEntries { [(it): System.getenv(it)] }
android {
    signingConfigs {
        release {
            if (releaseKey.TAMSEL_KEYSTORE) storeFile file(releaseKey.TAMSEL_KEYSTORE)
            storePassword releaseKey.TAMSEL_KEYSTORE_PASSWORD
            keyAlias releaseKey.TAMSEL_KEY_ALIAS
            keyPassword releaseKey.TAMSEL_KEY_PASSWORD
        }
    }
    buildTypes {
        release {
            signingConfig signingConfigs.release
        }
    }
}
gradle.taskGraph.whenReady { graph ->
    if (!graph.allTasks.any { it.project == project && it.name ==~ /(package|bundle)Release/ }) return
    def missing = releaseKey.findAll { !it.value }.keySet()
    if (missing) throw new GradleException('A release needs its signing key. Set ' + missing.join(', ') + '.')
    def isDebugStore = Arrays.equals(file(releaseKey.TAMSEL_KEYSTORE).bytes, file('debug.keystore').bytes)
    if (isDebugStore || releaseKey.TAMSEL_KEY_ALIAS.equalsIgnoreCase('androiddebugkey')) {
        throw new GradleException('A release is never signed with the debug key: everybody has it.')
    }
}
`;

// The helper looks for the exact text, so an edited block counts as a new one.
module.exports = (config) => appendToAppGradle(config, SIGNING);
