/**
 * Makes assembleRelease produce a separate APK for each processor type that the property
 * reactNativeArchitectures lists, by appending a block to the app's Gradle file.
 */
const appendToAppGradle = require('./appendToAppGradle');

const SPLITS = `
// One release APK per processor type: a phone in the field downloads only its own libraries.
android {
    splits {
        abi {
            enable = gradle.startParameter.taskNames.any { it.endsWith('assembleRelease') }
            reset()
            include(*findProperty('reactNativeArchitectures').split(','))
            universalApk = false
        }
    }
}
`;

module.exports = (config) => appendToAppGradle(config, SPLITS);
