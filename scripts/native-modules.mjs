// Fails when a native module is installed in two versions: Android would link one and the script load the other.
import { execFileSync } from 'node:child_process';

const report = execFileSync('npx', ['expo-modules-autolinking', 'verify', '--platform', 'android', '--json']);
for (const { name, version, duplicates } of JSON.parse(report).duplicates) {
  console.error(`${name} is installed as ${[version, ...duplicates.map((other) => other.version)].join(' and ')}`);
  process.exitCode = 1;
}
